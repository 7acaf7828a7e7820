/**
 * Korean intraday value labels; average is worded as a simple, unweighted mean.
 */
export default {
  price: '가격',
  average: '단순 평균',
  volume: '거래량',
  changeLabel: '등락률',
}
