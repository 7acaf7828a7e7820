/**
 * English fragments for auction figures, with `separator` to join them; price works without
 * {change}.
 */
export default {
  priceWithChange: 'price {value} ({change})',
  price: 'price {value}',
  volumeRatio: 'volume ratio {value}',
  amount: 'turnover {value}',
  separator: ', ',
}
