/**
 * Simplified Chinese quote status wording; the Detail entries explain their short labels.
 */
export default {
  loading: '加载中…',
  notSelected: '未选择标的',
  quoteMissing: '该标的暂无报价',
  quoteUnavailable: '报价加载失败',
  delayed: '延迟',
  delayedDetail: '显示最近收到的报价',
  offline: '离线',
  offlineDetail: '尚未收到报价',
}
