/**
 * Japanese texts for the watchlist and the choice of its groups.
 */
export default {
  defaultGroup: '未分類',
  selectGroupAria: 'グループを選択',
  manageGroupsAria: 'グループを変更',
  currentGroups: '所属グループ',
  addToWatchlist: 'ウォッチリストに追加',
  multiSelect: '複数選択可',
  remove: 'ウォッチリストから削除',
}
