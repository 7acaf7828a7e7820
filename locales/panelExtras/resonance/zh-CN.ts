/**
 * Simplified Chinese vote tag wording; sorting puts the most 多头 votes first, and cancelSortTooltip
 * promises the old order.
 */
export default {
  showTags: '共振标签',
  daily: '日线共振',
  incomplete: '部分标签缺失',
  issuesTooltip: '部分股票日线不足，或投票结果未能加载。',
  sortByLong: '按多头票排序',
  sortTooltip: '多头票最多的股票排在前面',
  cancelSort: '取消排序',
  cancelSortTooltip: '恢复你自己的顺序',
  votes: '多 {long} · 空 {short} · 中性 {neutral}',
}
