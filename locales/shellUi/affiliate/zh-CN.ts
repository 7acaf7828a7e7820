/**
 * Simplified Chinese invite label and page-opening failure message.
 */
export default {
  openFailed: '页面未能打开',
  entry: '邀请',
}
