export default {
  title: '종목 정보',
  emptyTitle: '종목을 선택하세요',
}
