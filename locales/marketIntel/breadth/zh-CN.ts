/**
 * Simplified Chinese breadth wording; trackAria adds the % after both shares.
 */
export default {
  rise: '上涨 {count}',
  flat: '平盘 {count}',
  fall: '下跌 {count}',
  trackAria: '上涨 {up}%，下跌 {down}%',
  rowsAria: '按涨跌幅统计的标的数量',
}
