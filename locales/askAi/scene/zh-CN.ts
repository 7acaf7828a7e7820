/**
 * Simplified Chinese labels for asking the AI; measure words such as 只 and 条 suit each subject.
 */
export default {
  any: '问 AI',
  stock: '问 AI 这只标的',
  divergence: '问 AI 这次背离',
  alert: '问 AI 这次预警',
  news: '问 AI 这条新闻',
  research: '就此数据问 AI',
  trade: '问 AI 这笔交易',
  holdings: '问 AI 这些持仓',
  market: '问 AI 这个市场',
  sectors: '问 AI 这些板块',
  dragon: '问 AI 这份榜单',
}
