/**
 * Simplified Chinese holdings text; 笔 counts positions, and one summary omits the date.
 */
export default {
  summary: '{n} 笔持仓，最近记录于 {day}',
  summaryNoDay: '账本里有 {n} 笔持仓',
  record: '记录持仓',
  dragHint: '可以把券商持仓的截图拖进去。',
  withWatch: '加上自选股',
}
