/**
 * Japanese fragments for auction figures; full-width brackets enclose {change} and 、 separates.
 */
export default {
  priceWithChange: '価格 {value}（{change}）',
  price: '価格 {value}',
  volumeRatio: '出来高倍率 {value}',
  amount: '売買代金 {value}',
  separator: '、',
}
