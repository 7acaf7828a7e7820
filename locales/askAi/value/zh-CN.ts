export default {
  openingLot: '期初持仓',
  itemSeparator: '、',
  stillHolding: '仍持有',
  remainingHolding: '，仍持有 {qty}',
  holdingWithCurrency: '{name}（{currency}）',
  holdingsTruncated: '共 {total} 只，其中 {shown} 只：{list}',
}
