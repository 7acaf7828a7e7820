/**
 * Traditional Chinese sentences that state a question's subject; `trade` and `holdings` speak as
 * the user, with 我. Corner brackets set off {alert}.
 */
export default {
  alert: '{symbol}：{time} 觸發警示「{alert}」，{condition}，當時 {reading}',
  news: '{time} 的新聞',
  newsOf: '{symbol} {time} 的新聞',
  financials: '{symbol} 最近 {periods}的財務資料',
  valuation: '{symbol} 的評價：{metrics}',
  ratings: '機構對 {symbol} 的評等：{summary}',
  events: '{symbol} 的公司事件',
  trade: '我在{symbol}的交易。買進：{buy}。賣出：{sell}',
  holdings: '我在 {date} 的持股：{holdings}',
}
