export default {
  openingLot: '期初持股',
  itemSeparator: '、',
  stillHolding: '仍持有',
  remainingHolding: '，仍持有 {qty}',
  holdingWithCurrency: '{name}（{currency}）',
  holdingsTruncated: '共 {total} 檔，其中 {shown} 檔：{list}',
}
