export default {
  openingLot: '期初持股',
  itemSeparator: '、',
  stillHolding: '仍持有',
  remainingHolding: '，仍持有 {qty}',
}
