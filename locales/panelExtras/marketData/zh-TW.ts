/**
 * Traditional Chinese quote status wording; a missing quote and failed load differ.
 */
export default {
  loading: '載入中…',
  notSelected: '未選擇標的',
  quoteMissing: '此標的暫無報價',
  quoteUnavailable: '報價載入失敗',
  delayed: '延遲',
  delayedDetail: '顯示最近收到的報價',
  offline: '離線',
  offlineDetail: '尚未收到報價',
}
