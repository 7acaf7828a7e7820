/**
 * Simplified Chinese phone wording; marketStalled is the short notice, marketStalledLong the
 * fuller one.
 */
export default {
  pullToRefresh: '下拉刷新',
  releaseToRefresh: '松开刷新',
  refreshFailed: '刷新失败：{message}',
  offline: '没有网络连接，仍可查看已加载的内容。',
  marketStalled: '行情已停更',
  marketStalledLong: '行情暂时没有更新',
  marketLoadingLong: '行情加载时间较长…',
}
