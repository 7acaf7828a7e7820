/**
 * English texts for a stock search result. relaxation tells how many stocks would match if
 * {condition} were dropped, a hint for a search that is too strict.
 */
export default {
  title: 'Stocks found',
  matched: '{count} of {total} stocks match',
  empty: 'None of {total} stocks meets all conditions',
  relaxation: '{count} without “{condition}”',
  expand: 'Show all {count}',
  open: 'Open {name}',
  rerun: 'Search again',
  edit: 'Change conditions',
  remove: 'Remove result',
  addToWatchlist: 'Add to watchlist',
  noGroup: 'Watchlist',
  watchlistAdded: 'Added {count}',
}
