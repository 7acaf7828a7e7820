export default {
  price: '価格',
  average: '単純平均',
  volume: '出来高',
  priceLabel: '価格: {value}',
  changeLabel: '騰落率: {value}',
  avgLabel: '単純平均: {value}',
  volumeLabel: '出来高: {value}',
}
