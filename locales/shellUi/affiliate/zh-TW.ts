/**
 * Traditional Chinese invite label and page-opening failure message.
 */
export default {
  openFailed: '頁面未能開啟',
  entry: '邀請',
}
