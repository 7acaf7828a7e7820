/**
 * Korean mobile navigation texts, where turnPage and standUp describe screen orientation, not
 * pages.
 */
export default {
  tabbarAria: '기본 탐색',
  turnPage: '차트 가로로 보기',
  standUp: '세로로 돌아가기',
}
