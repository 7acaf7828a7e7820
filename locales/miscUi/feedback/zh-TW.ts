/**
 * Traditional Chinese loading and notification wording, with 則 as the counter for notifications.
 */
export default {
  loadingPlain: '載入中',
  loadingDots: '載入中…',
  loadFailed: '載入失敗',
  retry: '重試',
  or: '或',
  notify: '通知',
  notifyOverflow: '還有 {count} 則通知',
}
