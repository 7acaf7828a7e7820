/**
 * Traditional Chinese texts for a stock search result; relaxation counts the matches once
 * {condition} is dropped.
 */
export default {
  title: '選股結果',
  matched: '{total} 檔中有 {count} 檔符合',
  empty: '{total} 檔股票中沒有符合全部條件的',
  relaxation: '去掉「{condition}」後有 {count} 檔',
  expand: '顯示全部 {count} 檔',
  open: '開啟{name}',
  rerun: '重新篩選',
  edit: '修改條件',
  remove: '移除結果',
  addToWatchlist: '加入自選',
  noGroup: '自選股',
  watchlistAdded: '已加入 {count} 檔',
}
