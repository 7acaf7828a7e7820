/**
 * Simplified Chinese texts for a stock search result; relaxation counts the matches once
 * {condition} is dropped.
 */
export default {
  title: '选股结果',
  matched: '{total} 只中有 {count} 只符合',
  empty: '{total} 只股票中没有符合全部条件的',
  relaxation: '去掉「{condition}」后有 {count} 只',
  expand: '显示全部 {count} 只',
  open: '打开{name}',
  rerun: '重新筛选',
  edit: '修改条件',
  remove: '移除结果',
  addToWatchlist: '加入自选',
  noGroup: '自选股',
  watchlistAdded: '已加入 {count} 只',
}
