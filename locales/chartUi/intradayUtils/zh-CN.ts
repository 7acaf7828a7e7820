/**
 * Simplified Chinese intraday value labels; average is worded as a mean of minute prices.
 */
export default {
  price: '价格',
  average: '分钟均价',
  volume: '成交量',
  changeLabel: '涨跌幅',
}
