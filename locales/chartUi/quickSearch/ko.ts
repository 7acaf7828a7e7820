export default {
  label: '일치하는 종목',
  searching: '검색 중…',
  noMatch: '일치하는 종목이 없습니다',
}
