/**
 * Traditional Chinese holdings text; 筆 counts positions, and one summary omits the date.
 */
export default {
  summary: '{n} 筆持股，最近記錄於 {day}',
  summaryNoDay: '帳本裡有 {n} 筆持股',
  record: '記錄持股',
  dragHint: '可以把券商持股的截圖拖進去。',
  withWatch: '加上自選股',
}
