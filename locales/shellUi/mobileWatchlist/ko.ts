/**
 * Korean watchlist row actions; removal is 제거, unlike 삭제 for deleting a group.
 */
export default {
  actionGroup: '그룹',
  actionDelete: '제거',
  actionPin: '고정',
  actionUnpin: '고정 해제',
}
