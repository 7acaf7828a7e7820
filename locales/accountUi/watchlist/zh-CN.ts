/**
 * Simplified Chinese texts for the watchlist and the choice of groups.
 */
export default {
  defaultGroup: '未分组',
  selectGroupAria: '选择分组',
  manageGroupsAria: '管理分组',
  currentGroups: '所在分组',
  addToWatchlist: '加入自选',
  multiSelect: '可多选',
  remove: '移出自选',
}
