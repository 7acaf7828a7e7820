export default {
  openingLot: '기초 보유분',
  itemSeparator: ', ',
  stillHolding: '보유 중',
  remainingHolding: ', {qty} 보유 중',
  holdingWithCurrency: '{name}({currency})',
  holdingsTruncated: '{total}개 중 {shown}개: {list}',
}
