export default {
  multiLayoutAria: '차트 목록',
  cellLabel: '차트 {index}',
  emptyTitle: '선택한 종목이 없습니다',
}
