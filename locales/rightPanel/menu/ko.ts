export default {
  pin: '상단 고정',
  unpin: '고정 해제',
  moveToGroup: '그룹 선택',
  remove: '관심종목에서 삭제',
  group: '그룹',
  multiSelect: '복수 선택',
}
