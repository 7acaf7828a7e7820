/**
 * Words the layout and display settings in Traditional Chinese. Labels pair with Desc texts that
 * state the effect, and crosshairSyncHint adds that linking covers all charts.
 * openDisplaySettingsAria names the act of opening, unlike displaySettings.
 */
export default {
  "canvasControlsAria": "版面與顯示",
  "chartSettingsLabel": "顯示",
  "displaySettings": "顯示設定",
  "openDisplaySettingsAria": "開啟顯示設定",
  "invertAxis": "反轉座標",
  "invertAxisDesc": "價格越高，位置越低",
  "gridLines": "格線",
  "gridLinesDesc": "K 棒背後的參考線",
  "highLowMarks": "最高最低價",
  "highLowMarksDesc": "標出可見範圍內的高低點",
  "dblClickIndicators": "按兩下隱藏指標",
  "dblClickIndicatorsDesc": "再按兩下恢復顯示",
  "crosshairSync": "多圖連動",
  "crosshairSyncDesc": "同步十字游標與時間",
  "crosshairSyncHint": "對所有圖表生效",
  "fullscreenFailed": "瀏覽器未允許全螢幕"
}
