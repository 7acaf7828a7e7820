/**
 * Words the help menu and its entries in Simplified Chinese, leaving the key combination open as
 * {shortcut}.
 */
export default {
  guideTitle: '帮助',
  help: '新手任务、快捷键与反馈',
  openMenuAria: '打开帮助菜单',
  menuAria: '帮助',
  firstStepsDesc: '几件值得先试试的事',
  shortcutsTitle: '快捷键',
  shortcutsDesc: '查看全部按键 · {shortcut}',
  whatsNewDesc: '最新版本的说明',
  ticketsDesc: '记下建议、问题或疑问',
}
