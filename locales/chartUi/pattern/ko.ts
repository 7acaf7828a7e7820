/**
 * Korean opening auction labels; 거래대금 is traded value, 회전율 the turnover rate.
 */
export default {
  auctionStrip: '장 시작 동시호가',
  auctionTitle: '동시호가',
  auctionPrice: '가격',
  auctionChange: '등락률',
  auctionVolume: '거래량',
  auctionAmount: '거래대금',
  auctionVolumeRatio: '거래량 비율',
  auctionTurnover: '회전율',
}
