/**
 * Traditional Chinese price scale texts; percent counts from the first visible bar.
 */
export default {
  groupAria: '價格軸',
  log: '對數',
  logTitle: '對數座標',
  logTooltip: '對數座標：漲跌幅相同，高度相同',
  percent: '%',
  percentTitle: '百分比座標',
  percentTooltip: '百分比座標：相對第一根可見 K 棒的漲跌幅',
  logDesc: '相同漲跌幅顯示為相同高度',
  percentDesc: '相對第一根可見 K 棒的漲跌幅',
}
