/**
 * Simplified Chinese tab names; review uses 复盘, the traders' word for looking back.
 */
export default {
  appearance: '外观',
  language: '语言',
  chart: '图表',
  drawing: '绘图',
  alerts: '预警通知',
  shortcuts: '快捷键',
  review: '复盘',
}
