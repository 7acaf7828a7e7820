/**
 * Simplified Chinese chart history labels; the verb comes first and {name} ends the label.
 */
export default {
  historyAddIndicator: '添加指标 {name}',
  historyAdjustIndicator: '调整指标 {name}',
  historyRemoveIndicator: '移除指标 {name}',
  historyHideAllIndicators: '隐藏全部指标',
  historyShowAllIndicators: '显示全部指标',
  pinLimit: '最多可固定 {limit} 个周期，请先取消一个。',
}
