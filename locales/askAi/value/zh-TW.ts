/**
 * Traditional Chinese words and fragments for values inside longer texts. `bias.short` is a view
 * (看空), while the outer `short` is a position (放空).
 */
export default {
  openingLot: '期初持股',
  divergence: {
    classic: { bull: '底背離', bear: '頂背離' },
    hidden: { bull: '隱藏底背離', bear: '隱藏頂背離' },
    confirmed: '已確認',
    forming: '形成中',
  },
  bias: {
    long: '看多',
    short: '看空',
  },
  noParameters: '無參數',
  thisScript: '目前腳本',
  long: '做多',
  short: '放空',
  itemSeparator: '、',
  stillHolding: '仍持有',
  remainingHolding: '，仍持有 {qty}',
  holdingWithCurrency: '{name}（{currency}）',
  holdingsTruncated: '共 {total} 檔，其中 {shown} 檔：{list}',
}
