/**
 * Simplified Chinese save states, which keep "not yet synced" and "not saved" distinct.
 */
export default {
  syncing: '保存中…',
  retry: '尚未同步',
  rejected: '未保存',
}
