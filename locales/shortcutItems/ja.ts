/**
 * Supplies the Japanese wording for the keyboard shortcut list, one label and one description per
 * action. Lookup goes by the upper-case key, so a key may only change together with the code that
 * asks for it, while the texts can be reworded freely. The description repeats the label unless
 * the action needs explaining: zooming in, for example, adds that fewer bars are shown. Entries
 * ending in _ALT describe the same action on a second key and say so in brackets, and DELETE_ALT
 * names Backspace outright. The F6 to F10 suffixes appear in the keys but not in the displayed
 * text.
 */
export default {
  SHOW_SHORTCUTS: {
    label: 'ショートカット一覧',
    description: 'ショートカット一覧',
  },
  SHOW_SHORTCUTS_ALT: {
    label: 'ショートカット一覧（代替キー）',
    description: 'ショートカット一覧（代替キー）',
  },
  QUICK_SH_INDEX: {
    label: '上海総合指数',
    description: '上海総合指数',
  },
  QUICK_SZ_INDEX: {
    label: '深セン成分指数',
    description: '深セン成分指数',
  },
  TOGGLE_INTRADAY_CANDLE: {
    label: '日中足 / ローソク足',
    description: '日中足と日足を切り替え',
  },
  OPEN_WATCHLIST_F6: {
    label: 'ウォッチリストを開く',
    description: 'ウォッチリストを開く',
  },
  OPEN_STOCK_PICKER_F7: {
    label: '銘柄を検索',
    description: '銘柄の選択画面を開く',
  },
  CYCLE_TIMEFRAME_F8: {
    label: '時間足を切り替え',
    description: 'よく使う時間足を順に切り替え',
  },
  OPEN_ORDERFLOW_F9: {
    label: '板を開く',
    description: '板を開く',
  },
  OPEN_FUNDAMENTALS_F10: {
    label: '銘柄情報',
    description: '相場と銘柄情報のパネルを開く',
  },
  CHART_TYPE_CANDLE: {
    label: 'ローソク足チャート',
    description: 'ローソク足チャート',
  },
  SCROLL_TO_LATEST: {
    label: '最新へ移動',
    description: '最新へ移動',
  },
  CHART_ZOOM_IN: {
    label: '拡大',
    description: '拡大して表示本数を減らす',
  },
  CHART_ZOOM_OUT: {
    label: '縮小',
    description: '縮小して表示本数を増やす',
  },
  CHART_PAN_LEFT: {
    label: '左へスクロール',
    description: 'チャートを左へスクロール',
  },
  CHART_PAN_RIGHT: {
    label: '右へスクロール',
    description: 'チャートを右へスクロール',
  },
  SCROLL_TO_EARLIEST: {
    label: '最初へ移動',
    description: '最も古い足へ移動',
  },
  TOGGLE_FULLSCREEN: {
    label: '全画面',
    description: '全画面',
  },
  HIDE_ALL_DRAWINGS: {
    label: 'すべての描画を表示/非表示',
    description: 'すべての描画を表示/非表示',
  },
  CURSOR: {
    label: 'カーソル',
    description: 'カーソル',
  },
  TREND_LINE: {
    label: 'トレンドライン',
    description: 'トレンドライン',
  },
  HORIZONTAL_LINE: {
    label: '水平線',
    description: '水平線',
  },
  FIB_RETRACEMENT: {
    label: 'フィボナッチ・リトレースメント',
    description: 'フィボナッチ・リトレースメント',
  },
  TEXT: {
    label: 'テキスト',
    description: 'テキスト',
  },
  UNDO: {
    label: '元に戻す',
    description: '元に戻す',
  },
  REDO: {
    label: 'やり直し',
    description: 'やり直し',
  },
  REDO_ALT: {
    label: 'やり直し（代替キー）',
    description: 'やり直し（代替キー）',
  },
  DELETE: {
    label: '選択項目を削除',
    description: '選択項目を削除',
  },
  DELETE_ALT: {
    label: '選択項目を削除（Backspace）',
    description: '選択項目を削除（Backspace）',
  },
  ESCAPE: {
    label: '操作をキャンセル',
    description: '操作をキャンセル',
  },
  TOGGLE_AI_PANEL: {
    label: 'エージェント',
    description: 'エージェントの表示を切り替える',
  },
  TRIGGER_AI_ANALYSIS: {
    label: 'チャートを分析',
    description: 'エージェントにチャートを読ませる',
  },
  OPEN_INDICATOR_PICKER: {
    label: 'インジケーターを選択',
    description: 'インジケーターを選択',
  },
  OPEN_INDICATOR_PICKER_ALT: {
    label: 'インジケーターを選択（代替キー）',
    description: 'インジケーターを選択（代替キー）',
  },
  REPLAY_PLAY_PAUSE: {
    label: '再生/一時停止',
    description: '再生/一時停止',
  },
  REPLAY_STEP_BACKWARD: {
    label: '1本戻る',
    description: '1本戻る',
  },
  REPLAY_STEP_FORWARD: {
    label: '1本進む',
    description: '1本進む',
  },
  WATCHLIST_PREV: {
    label: '前のウォッチ銘柄',
    description: '前のウォッチ銘柄',
  },
  WATCHLIST_NEXT: {
    label: '次のウォッチ銘柄',
    description: '次のウォッチ銘柄',
  },
  WATCHLIST_ADD_CURRENT: {
    label: 'ウォッチリストに追加',
    description: 'ウォッチリストに追加',
  },
  RIGHT_PANEL_REVIEW: {
    label: '振り返りを開く',
    description: '振り返りを開く',
  },
  TOGGLE_EDITOR: {
    label: 'スクリプトスタジオ',
    description: 'スクリプトスタジオ',
  },
  SAVE_SCRIPT: {
    label: 'スクリプトを保存',
    description: 'スクリプトを保存',
  },
  RUN_SCRIPT: {
    label: 'スクリプトを実行',
    description: 'スクリプトを実行',
  },
}
