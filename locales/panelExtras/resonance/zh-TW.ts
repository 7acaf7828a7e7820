/**
 * Traditional Chinese vote tag wording; votes lists long, short and neutral counts in that order.
 */
export default {
  showTags: '共振標籤',
  daily: '日線共振',
  incomplete: '部分標籤缺漏',
  issuesTooltip: '部分股票日線不足，或投票結果未能載入。',
  sortByLong: '依多方票排序',
  sortTooltip: '多方票最多的股票排在前面',
  cancelSort: '取消排序',
  cancelSortTooltip: '恢復你自己的順序',
  votes: '多 {long} · 空 {short} · 中性 {neutral}',
}
