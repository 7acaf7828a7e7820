/**
 * Readable Korean names for the review's data sets, worded as nouns without punctuation.
 */
export default {
  limitList: '상한가·하한가 목록',
  indexQuotes: '지수',
  northFlow: '북향자금',
  marketDailyAggregate: '시장 전체 집계',
  marketDaily: '일봉 데이터',
  marketSample: '등락 종목 수',
  fundFlow: '자금 흐름',
  sectorNews: '섹터 뉴스',
}
