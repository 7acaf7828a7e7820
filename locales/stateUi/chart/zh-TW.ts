/**
 * Traditional Chinese chart history labels; pinning is 釘選 here, and {limit} gives the maximum.
 */
export default {
  historyAddIndicator: '新增指標 {name}',
  historyAdjustIndicator: '調整指標 {name}',
  historyRemoveIndicator: '移除指標 {name}',
  historyHideAllIndicators: '隱藏全部指標',
  historyShowAllIndicators: '顯示全部指標',
  pinLimit: '最多可釘選 {limit} 個週期，請先取消一個。',
}
