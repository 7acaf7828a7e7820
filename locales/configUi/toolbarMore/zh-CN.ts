/**
 * Words the layout and display settings in Simplified Chinese. Labels pair with Desc texts that
 * state the effect, and crosshairSyncHint adds that linking covers all charts.
 * openDisplaySettingsAria names the act of opening, unlike displaySettings.
 */
export default {
  "canvasControlsAria": "布局与显示",
  "chartSettingsLabel": "显示",
  "displaySettings": "显示设置",
  "openDisplaySettingsAria": "打开显示设置",
  "invertAxis": "反转坐标",
  "invertAxisDesc": "价格越高，位置越低",
  "gridLines": "网格线",
  "gridLinesDesc": "K 线背后的参考线",
  "highLowMarks": "最高最低价",
  "highLowMarksDesc": "标出可见范围内的高低点",
  "dblClickIndicators": "双击隐藏指标",
  "dblClickIndicatorsDesc": "再次双击恢复显示",
  "crosshairSync": "多图联动",
  "crosshairSyncDesc": "同步十字光标与时间",
  "crosshairSyncHint": "对所有图表生效",
  "fullscreenFailed": "浏览器未允许全屏"
}
