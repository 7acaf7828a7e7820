export default {
  openingLot: '期首の保有分',
  itemSeparator: '、',
  stillHolding: '保有中',
  remainingHolding: '、{qty}は保有中',
  holdingWithCurrency: '{name}（{currency}）',
  holdingsTruncated: '全{total}銘柄のうち{shown}銘柄：{list}',
}
