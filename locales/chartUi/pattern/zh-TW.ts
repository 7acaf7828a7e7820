/**
 * Traditional Chinese opening auction labels; 成交金額 is traded value, 週轉率 the turnover rate.
 */
export default {
  auctionStrip: '開盤集合競價',
  auctionTitle: '集合競價',
  auctionPrice: '價格',
  auctionChange: '漲跌幅',
  auctionVolume: '成交量',
  auctionAmount: '成交金額',
  auctionVolumeRatio: '量比',
  auctionTurnover: '週轉率',
}
