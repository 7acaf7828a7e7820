/**
 * Words the help menu and its entries in Japanese. The key combination is left open as {shortcut},
 * which must keep its spelling.
 */
export default {
  guideTitle: 'ヘルプ',
  help: 'はじめの一歩、ショートカット、問い合わせ',
  openMenuAria: 'ヘルプメニューを開く',
  menuAria: 'ヘルプ',
  firstStepsDesc: '最初に試したい操作の一覧',
  shortcutsTitle: 'ショートカット',
  shortcutsDesc: 'キーの一覧 · {shortcut}',
  whatsNewDesc: '最新リリースの内容',
  ticketsDesc: '要望、不具合、質問を記録',
}
