/**
 * Simplified Chinese opening auction labels; 成交额 is traded value, 换手率 the turnover rate.
 */
export default {
  auctionStrip: '开盘集合竞价',
  auctionTitle: '集合竞价',
  auctionPrice: '价格',
  auctionChange: '涨跌幅',
  auctionVolume: '成交量',
  auctionAmount: '成交额',
  auctionVolumeRatio: '量比',
  auctionTurnover: '换手率',
}
