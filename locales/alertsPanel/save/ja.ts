/**
 * Japanese save states, which keep "not synced" and "not saved" distinct.
 */
export default {
  syncing: '保存中…',
  retry: '未同期',
  rejected: '未保存',
}
