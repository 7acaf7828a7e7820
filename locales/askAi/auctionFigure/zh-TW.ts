/**
 * Traditional Chinese fragments for auction figures, with 、 as separator and full-width brackets.
 */
export default {
  priceWithChange: '價格 {value}（{change}）',
  price: '價格 {value}',
  volumeRatio: '量比 {value}',
  amount: '成交金額 {value}',
  separator: '、',
}
