export default {
  pin: 'Pin to top',
  unpin: 'Unpin',
  moveToGroup: 'Choose groups',
  remove: 'Remove from watchlist',
  group: 'Groups',
  multiSelect: 'Choose any',
}
