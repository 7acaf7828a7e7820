/**
 * Korean vote tag wording; issuesTooltip gives two causes for missing tags, too few bars or a
 * failed load.
 */
export default {
  showTags: '신호 일치 태그',
  daily: '일봉 신호 일치',
  incomplete: '일부 태그 없음',
  issuesTooltip: '일봉이 부족하거나 결과를 불러오지 못한 종목이 있습니다.',
  sortByLong: '매수 신호순',
  sortTooltip: '매수 신호가 많은 종목부터 표시',
  cancelSort: '정렬 해제',
  cancelSortTooltip: '원래 순서로 되돌리기',
  votes: '매수 {long} · 매도 {short} · 중립 {neutral}',
}
