/**
 * Simplified Chinese texts for alerts per instrument; 个 counts instruments and 条 counts alerts.
 */
export default {
  count: '{count} 个标的',
  noAlerts: '暂无预警',
  stat: '{count} 条预警',
  enabled: '{count} 条启用',
  backtest: '{count} 条策略',
  triggered: '{count} 条已触发',
  deleteAll: '全部删除',
  deleteAllConfirm: '删除该标的的全部预警？',
  suspended: '停牌',
  expired: '已到期',
}
