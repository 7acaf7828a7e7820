/**
 * Korean texts for a stock search result; relaxation gives the number of matches once {condition}
 * is dropped.
 */
export default {
  title: '검색 결과',
  matched: '{total}개 중 {count}개 종목 일치',
  empty: '{total}개 종목 중 모든 조건에 맞는 종목이 없습니다',
  relaxation: '“{condition}” 없이는 {count}개',
  expand: '{count}개 모두 보기',
  open: '{name} 열기',
  rerun: '다시 검색',
  edit: '조건 변경',
  remove: '결과 삭제',
  addToWatchlist: '관심종목에 추가',
  noGroup: '관심종목',
  watchlistAdded: '{count}개 추가됨',
}
