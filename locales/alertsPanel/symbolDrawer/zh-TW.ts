/**
 * Traditional Chinese texts for alerts per instrument; 個 counts instruments and 則 counts alerts.
 */
export default {
  count: '{count} 個標的',
  noAlerts: '尚無警示',
  stat: '{count} 則警示',
  enabled: '{count} 則啟用',
  backtest: '{count} 則策略',
  triggered: '{count} 則已觸發',
  deleteAll: '全部刪除',
  deleteAllConfirm: '刪除此標的的所有警示？',
  suspended: '暫停交易',
  expired: '已到期',
}
