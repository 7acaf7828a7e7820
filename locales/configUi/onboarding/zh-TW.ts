/**
 * Words the help menu and its entries in Traditional Chinese, leaving the key combination open as
 * {shortcut}.
 */
export default {
  guideTitle: '說明',
  help: '新手任務、快速鍵與意見回饋',
  openMenuAria: '開啟說明選單',
  menuAria: '說明',
  firstStepsDesc: '幾件值得先試試的事',
  shortcutsTitle: '快速鍵',
  shortcutsDesc: '查看全部按鍵 · {shortcut}',
  whatsNewDesc: '最新版本的說明',
  ticketsDesc: '記下建議、問題或疑問',
}
