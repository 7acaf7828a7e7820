export default {
  price: 'Price',
  average: 'Mean price',
  volume: 'Volume',
  change: 'Change',
}
