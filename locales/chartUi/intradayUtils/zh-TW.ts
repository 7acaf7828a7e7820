export default {
  price: '價格',
  average: '分鐘均價',
  volume: '成交量',
  priceLabel: '價格: {value}',
  changeLabel: '漲跌幅: {value}',
  avgLabel: '分鐘均價: {value}',
  volumeLabel: '成交量: {value}',
}
