export default {
  openingLot: '期初持仓',
  itemSeparator: '、',
  stillHolding: '仍持有',
  remainingHolding: '，仍持有 {qty}',
}
