/**
 * Readable Japanese names for the review's data sets, worded as nouns without punctuation.
 */
export default {
  limitList: 'ストップ高・安の一覧',
  indexQuotes: '指数',
  northFlow: '北向き資金',
  marketDailyAggregate: '市場全体の集計',
  marketDaily: '日足データ',
  marketSample: '騰落銘柄数',
  fundFlow: '資金フロー',
  sectorNews: 'セクターのニュース',
}
