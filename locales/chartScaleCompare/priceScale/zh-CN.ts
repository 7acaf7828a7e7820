/**
 * Simplified Chinese price scale texts; percent counts from the first visible bar.
 */
export default {
  groupAria: '价格轴',
  log: '对数',
  logTitle: '对数坐标',
  logTooltip: '对数坐标：涨跌幅相同，高度相同',
  percent: '%',
  percentTitle: '百分比坐标',
  percentTooltip: '百分比坐标：相对首根可见 K 线的涨跌幅',
  logDesc: '相同涨跌幅显示为相同高度',
  percentDesc: '相对首根可见 K 线的涨跌幅',
}
