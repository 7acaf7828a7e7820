/**
 * Traditional Chinese intraday value labels; average is worded as a mean of minute prices.
 */
export default {
  price: '價格',
  average: '分鐘均價',
  volume: '成交量',
  changeLabel: '漲跌幅',
}
