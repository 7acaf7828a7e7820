/**
 * Simplified Chinese loading and notification wording, with 条 as the counter for notifications.
 */
export default {
  loadingPlain: '加载中',
  loadingDots: '加载中…',
  loadFailed: '加载失败',
  retry: '重试',
  or: '或',
  notify: '通知',
  notifyOverflow: '还有 {count} 条通知',
}
