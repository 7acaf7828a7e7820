/**
 * Tells in Simplified Chinese how current the chart data is, with short states beside longer
 * explanations that have to agree with them.
 */
export default {
  notSelected: '未选择标的',
  loading: '加载中…',
  updating: '更新中…',
  cache: '缓存',
  localCache: '保存在本机的 K 线',
  realtime: '实时',
  officialRealtime: '实时行情数据',
  realtimeUpdating: '历史 K 线正在更新',
  delayed: '延迟',
  historicalMinute: '分钟 K 线可能滞后于市场',
  minuteCache: '缓存的分钟 K 线',
}
