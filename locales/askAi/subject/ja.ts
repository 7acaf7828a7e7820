/**
 * Japanese sentences that state a question's subject. The placeholder names match the English
 * ones, but their order follows Japanese grammar, with {time} before {alert}.
 */
export default {
  alert: '{symbol}：{time}にアラート「{alert}」（{condition}）が発動、値は{reading}',
  news: '{time}のニュース',
  newsOf: '{symbol} {time}のニュース',
  financials: '{symbol}の{periods}の財務',
  valuation: '{symbol}の評価：{metrics}',
  ratings: '{symbol}のアナリスト評価：{summary}',
  events: '{symbol}のイベント',
  trade: '{symbol}の取引。買い：{buy}。売り：{sell}',
  holdings: '{date}の保有銘柄：{holdings}',
}
