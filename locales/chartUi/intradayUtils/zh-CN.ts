export default {
  price: '价格',
  average: '分钟均价',
  volume: '成交量',
  priceLabel: '价格: {value}',
  changeLabel: '涨跌幅: {value}',
  avgLabel: '分钟均价: {value}',
  volumeLabel: '成交量: {value}',
}
