/**
 * Japanese words and fragments for values inside longer texts. `holdingsTruncated` puts {total}
 * before {shown}, the reverse of English, so the placeholders must be filled by name.
 */
export default {
  openingLot: '期首の保有分',
  divergence: {
    classic: { bull: '強気ダイバージェンス', bear: '弱気ダイバージェンス' },
    hidden: { bull: '強気のヒドゥンダイバージェンス', bear: '弱気のヒドゥンダイバージェンス' },
    confirmed: '確定',
    forming: '形成中',
  },
  bias: {
    long: '強気',
    short: '弱気',
  },
  noParameters: 'パラメーターなし',
  thisScript: 'このスクリプト',
  long: 'ロング',
  short: 'ショート',
  itemSeparator: '、',
  stillHolding: '保有中',
  remainingHolding: '、{qty}は保有中',
  holdingWithCurrency: '{name}（{currency}）',
  holdingsTruncated: '全{total}銘柄のうち{shown}銘柄：{list}',
}
