export default {
  lots: 'lots',
  lots_one: 'lot',
  shares: 'shares',
  shares_one: 'share',
}
