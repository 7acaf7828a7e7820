/**
 * Japanese loading and notification wording; 件 counts notifications without a singular form.
 */
export default {
  loadingPlain: '読み込み中',
  loadingDots: '読み込み中…',
  loadFailed: '読み込めませんでした',
  retry: '再試行',
  or: 'または',
  notify: '通知',
  notifyOverflow: 'ほかに{count}件の通知',
}
