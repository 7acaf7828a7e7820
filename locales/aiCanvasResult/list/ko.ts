/**
 * Korean texts for a stock list, filed under `aiCanvasResult.list`; {n}, {listed}, {total} stay
 * verbatim.
 */
export default {
  title: '종목 목록',
  symbol: '종목',
  held: '보유',
  more: '{n}종목 더 보기',
  moreRows: '{n}행 더 보기',
  partial: '처음 {listed}종목만 표시합니다(총 {total}종목)',
  showAll: '{n}종목 보기',
  hideAll: '접기',
  empty: '종목 없음',
  openAria: '메인 차트에서 {name} 열기',
}
