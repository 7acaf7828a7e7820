/**
 * Simplified Chinese ready-made questions for the AI; `sinceAlert` speaks of the trigger,
 * `newsPrice` just of afterwards.
 */
export default {
  today: '今天走势如何？',
  levels: '关键价位在哪里？',
  volume: '成交量有什么变化？',
  sinceAlert: '触发之后走势如何？',
  newsMeaning: '这条新闻说了什么？',
  newsPrice: '之后价格怎么走？',
  researchMeaning: '说明了什么？',
  tradeTiming: '这些交易时图表处于什么位置？',
  holdingsToday: '今天涨跌的原因是什么？',
  standsOut: '有哪些值得注意的变化？',
}
