/**
 * Simplified Chinese words and fragments for values inside longer texts. `bias` words a view (看多),
 * while the outer `long` words a position (做多).
 */
export default {
  openingLot: '期初持仓',
  divergence: {
    classic: { bull: '底背离', bear: '顶背离' },
    hidden: { bull: '隐藏底背离', bear: '隐藏顶背离' },
    confirmed: '已确认',
    forming: '形成中',
  },
  bias: {
    long: '看多',
    short: '看空',
  },
  noParameters: '无参数',
  thisScript: '当前脚本',
  long: '做多',
  short: '做空',
  itemSeparator: '、',
  stillHolding: '仍持有',
  remainingHolding: '，仍持有 {qty}',
  holdingWithCurrency: '{name}（{currency}）',
  holdingsTruncated: '共 {total} 只，其中 {shown} 只：{list}',
}
