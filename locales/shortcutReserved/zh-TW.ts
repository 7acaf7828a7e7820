/**
 * Traditional Chinese names for reserved key uses, with local terms such as 分頁 and 視窗.
 */
export default {
  focusNav: '切換焦點',
  confirm: '確認操作',
  browserRefresh: '重新整理頁面',
  hardRefresh: '強制重新整理頁面',
  addressBar: '瀏覽器網址列',
  print: '列印',
  closeTab: '關閉分頁',
  closeWindow: '關閉視窗',
  closeApp: '結束應用程式',
  symbolSearch: '標的搜尋',
}
