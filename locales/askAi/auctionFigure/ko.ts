/**
 * Korean fragments for auction figures; the bracketed {change} follows {value} without a space.
 */
export default {
  priceWithChange: '가격 {value}({change})',
  price: '가격 {value}',
  volumeRatio: '거래량 비율 {value}',
  amount: '거래대금 {value}',
  separator: ', ',
}
