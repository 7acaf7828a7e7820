/**
 * Traditional Chinese texts for the watchlist and the choice of groups.
 */
export default {
  defaultGroup: '未分組',
  selectGroupAria: '選擇群組',
  manageGroupsAria: '管理群組',
  currentGroups: '所在群組',
  addToWatchlist: '加入自選',
  multiSelect: '可複選',
  remove: '移出自選',
}
