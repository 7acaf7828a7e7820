/**
 * Readable Traditional Chinese names for the review's data sets, worded as nouns without
 * punctuation.
 */
export default {
  limitList: '漲跌停名單',
  indexQuotes: '指數行情',
  northFlow: '北向資金',
  marketDailyAggregate: '全市場日度統計',
  marketDaily: '日線資料',
  marketSample: '漲跌家數',
  fundFlow: '資金流向',
  sectorNews: '板塊新聞',
}
