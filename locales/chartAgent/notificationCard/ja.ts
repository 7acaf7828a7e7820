/**
 * Japanese texts for changing notifications; marking as read has an undo text, deletion a warning.
 */
export default {
  kind: '通知',
  aria: '通知の変更',
  mark_read: '通知{count}件を既読にする',
  delete_read: '既読の通知をすべて削除：{count}件',
  apply: {
    mark_read: '既読にする',
    delete_read: '削除',
  },
  undoTitle: '未読に戻す',
  deleteNote: '元に戻せません。',
  moreItems: 'ほか{count}件',
}
