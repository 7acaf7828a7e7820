/**
 * English intraday value labels; average is called a mean price.
 */
export default {
  price: 'Price',
  average: 'Mean price',
  volume: 'Volume',
  changeLabel: 'Change',
}
