/**
 * English texts for putting an instrument on the watchlist and into groups.
 */
export default {
  defaultGroup: 'Ungrouped',
  selectGroupAria: 'Choose a group',
  manageGroupsAria: 'Change groups',
  currentGroups: 'Groups',
  addToWatchlist: 'Add to watchlist',
  multiSelect: 'Choose any',
  remove: 'Remove from watchlist',
}
