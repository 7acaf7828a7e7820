/**
 * Words the help menu and its entries in Korean. The key combination is left open as {shortcut},
 * which must keep its spelling.
 */
export default {
  guideTitle: '도움말',
  help: '시작하기, 단축키, 문의',
  openMenuAria: '도움말 메뉴 열기',
  menuAria: '도움말',
  firstStepsDesc: '먼저 해 볼 만한 작업 목록',
  shortcutsTitle: '단축키',
  shortcutsDesc: '모든 키 보기 · {shortcut}',
  whatsNewDesc: '최신 버전 안내',
  ticketsDesc: '제안, 오류, 질문 남기기',
}
