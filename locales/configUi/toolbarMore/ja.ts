/**
 * Words the layout and display settings in Japanese. Labels pair with Desc texts that state the
 * effect, and crosshairSyncHint adds that linking applies to all charts. openDisplaySettingsAria
 * names the act of opening, unlike the plain title displaySettings.
 */
export default {
  "canvasControlsAria": "レイアウトと表示",
  "chartSettingsLabel": "表示",
  "displaySettings": "表示設定",
  "openDisplaySettingsAria": "表示設定を開く",
  "invertAxis": "価格軸を反転",
  "invertAxisDesc": "高い価格を下に表示",
  "gridLines": "グリッド線",
  "gridLinesDesc": "ローソク足の背後の補助線",
  "highLowMarks": "高値と安値",
  "highLowMarksDesc": "表示範囲の高値と安値を表示",
  "dblClickIndicators": "ダブルクリックで指標を非表示",
  "dblClickIndicatorsDesc": "もう一度ダブルクリックで再表示",
  "crosshairSync": "チャートを連動",
  "crosshairSyncDesc": "十字カーソルと時間を同期",
  "crosshairSyncHint": "全チャートに適用",
  "fullscreenFailed": "ブラウザーが全画面を許可しませんでした"
}
