/**
 * Traditional Chinese phone wording; offline still promises access to content that was loaded
 * earlier.
 */
export default {
  pullToRefresh: '下拉重新整理',
  releaseToRefresh: '放開重新整理',
  refreshFailed: '重新整理失敗：{message}',
  offline: '沒有網路連線，仍可查看已載入的內容。',
  marketStalled: '行情已停更',
  marketStalledLong: '行情暫時沒有更新',
  marketLoadingLong: '行情載入時間較長…',
}
