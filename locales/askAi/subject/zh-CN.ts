/**
 * Simplified Chinese sentences that state a question's subject; `trade` and `holdings` speak as
 * the user, with 我. Corner brackets set off {alert}.
 */
export default {
  alert: '{symbol}：{time} 触发预警「{alert}」，{condition}，当时 {reading}',
  news: '{time} 的新闻',
  newsOf: '{symbol} {time} 的新闻',
  financials: '{symbol} 最近 {periods}的财务数据',
  valuation: '{symbol} 的估值：{metrics}',
  ratings: '机构对 {symbol} 的评级：{summary}',
  events: '{symbol} 的公司事件',
  trade: '我在{symbol}的交易。买入：{buy}。卖出：{sell}',
  holdings: '我在 {date} 的持仓：{holdings}',
}
