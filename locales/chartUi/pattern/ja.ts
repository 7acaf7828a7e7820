/**
 * Japanese opening auction labels; 売買代金 is traded value, 売買回転率 the turnover rate.
 */
export default {
  auctionStrip: '寄り付きの板寄せ',
  auctionTitle: '板寄せ',
  auctionPrice: '価格',
  auctionChange: '騰落率',
  auctionVolume: '出来高',
  auctionAmount: '売買代金',
  auctionVolumeRatio: '出来高倍率',
  auctionTurnover: '売買回転率',
}
