/**
 * Simplified Chinese texts for changing notifications; the apply labels omit the count that the
 * summaries carry.
 */
export default {
  kind: '通知',
  aria: '修改你的通知',
  mark_read: '将 {count} 条通知标为已读',
  delete_read: '删除全部已读通知：{count} 条',
  apply: {
    mark_read: '标为已读',
    delete_read: '删除',
  },
  undoTitle: '重新标为未读',
  deleteNote: '删除后无法恢复。',
  moreItems: '另有 {count} 条',
}
