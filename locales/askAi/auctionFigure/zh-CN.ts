/**
 * Simplified Chinese fragments for auction figures, with 、 as separator and full-width brackets.
 */
export default {
  priceWithChange: '价格 {value}（{change}）',
  price: '价格 {value}',
  volumeRatio: '量比 {value}',
  amount: '成交额 {value}',
  separator: '、',
}
