export default {
  price: 'Price',
  average: 'Mean price',
  volume: 'Volume',
  priceLabel: 'Price: {value}',
  changeLabel: 'Change: {value}',
  avgLabel: 'Mean price: {value}',
  volumeLabel: 'Volume: {value}',
}
