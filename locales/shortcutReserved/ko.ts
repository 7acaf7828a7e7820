/**
 * Korean names for the uses of reserved keys, kept as short noun phrases.
 */
export default {
  focusNav: '포커스 이동',
  confirm: '작업 확인',
  browserRefresh: '페이지 새로고침',
  hardRefresh: '강제 새로고침',
  addressBar: '주소창',
  print: '인쇄',
  closeTab: '탭 닫기',
  closeWindow: '창 닫기',
  closeApp: '앱 종료',
  symbolSearch: '종목 검색',
}
