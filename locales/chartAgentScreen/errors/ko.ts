export default {
  invalidSpec: '종목 검색 조건을 읽지 못했습니다',
}
