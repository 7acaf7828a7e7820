/**
 * Korean texts for the watchlist and the choice of its groups.
 */
export default {
  defaultGroup: '미분류',
  selectGroupAria: '그룹 선택',
  manageGroupsAria: '그룹 변경',
  currentGroups: '소속 그룹',
  addToWatchlist: '관심종목에 추가',
  multiSelect: '복수 선택',
  remove: '관심종목에서 삭제',
}
