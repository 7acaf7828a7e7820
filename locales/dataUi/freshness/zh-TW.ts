/**
 * Tells in Traditional Chinese how current the chart data is, with short states beside longer
 * explanations that have to agree with them.
 */
export default {
  notSelected: '未選擇標的',
  loading: '載入中…',
  updating: '更新中…',
  cache: '快取',
  localCache: '儲存在本機的 K 棒',
  realtime: '即時',
  officialRealtime: '即時行情資料',
  realtimeUpdating: '歷史 K 棒正在更新',
  delayed: '延遲',
  historicalMinute: '分鐘 K 棒可能落後於市場',
  minuteCache: '快取的分鐘 K 棒',
}
