/**
 * Traditional Chinese breadth wording; placeholder names match the other languages' files.
 */
export default {
  rise: '上漲 {count}',
  flat: '平盤 {count}',
  fall: '下跌 {count}',
  trackAria: '上漲 {up}%，下跌 {down}%',
  rowsAria: '依漲跌幅統計的標的數量',
}
