/**
 * Simplified Chinese names for reserved key uses; the address bar entry mentions the browser.
 */
export default {
  focusNav: '切换焦点',
  confirm: '确认操作',
  browserRefresh: '刷新页面',
  hardRefresh: '强制刷新页面',
  addressBar: '浏览器地址栏',
  print: '打印',
  closeTab: '关闭标签页',
  closeWindow: '关闭窗口',
  closeApp: '退出应用',
  symbolSearch: '标的搜索',
}
