export default {
  openingLot: '期首の保有分',
  itemSeparator: '、',
  stillHolding: '保有中',
  remainingHolding: '、{qty}は保有中',
}
