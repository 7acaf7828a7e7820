/**
 * Traditional Chinese texts for changing notifications; counts use 則 where Simplified Chinese uses
 * 条.
 */
export default {
  kind: '通知',
  aria: '修改你的通知',
  mark_read: '將 {count} 則通知標為已讀',
  delete_read: '刪除全部已讀通知：{count} 則',
  apply: {
    mark_read: '標為已讀',
    delete_read: '刪除',
  },
  undoTitle: '重新標為未讀',
  deleteNote: '刪除後無法復原。',
  moreItems: '另有 {count} 則',
}
