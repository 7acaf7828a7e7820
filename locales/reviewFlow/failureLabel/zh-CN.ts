/**
 * Readable Simplified Chinese names for the review's data sets, worded as nouns without
 * punctuation.
 */
export default {
  limitList: '涨跌停名单',
  indexQuotes: '指数行情',
  northFlow: '北向资金',
  marketDailyAggregate: '全市场日度统计',
  marketDaily: '日线数据',
  marketSample: '涨跌家数',
  fundFlow: '资金流向',
  sectorNews: '板块资讯',
}
