/**
 * Korean words and fragments for values inside longer texts. `holdingsTruncated` names {total}
 * first: 5 of 12 gives "12개 중 5개:" and then the list.
 */
export default {
  openingLot: '기초 보유분',
  divergence: {
    classic: { bull: '상승 다이버전스', bear: '하락 다이버전스' },
    hidden: { bull: '히든 상승 다이버전스', bear: '히든 하락 다이버전스' },
    confirmed: '확정',
    forming: '형성 중',
  },
  bias: {
    long: '강세',
    short: '약세',
  },
  noParameters: '매개변수 없음',
  thisScript: '현재 스크립트',
  long: '롱',
  short: '숏',
  itemSeparator: ', ',
  stillHolding: '보유 중',
  remainingHolding: ', {qty} 보유 중',
  holdingWithCurrency: '{name}({currency})',
  holdingsTruncated: '{total}개 중 {shown}개: {list}',
}
