/**
 * English texts for a chart in its own window. Show/hide and pin/unpin are pairs, one string per
 * state. With index 2 and limit 4, slot reads "2 of 4".
 */
export default {
  barAria: 'Chart window',
  slot: '{index} of {limit}',
  showWatchlist: 'Show watchlist',
  hideWatchlist: 'Hide watchlist',
  watchlistAria: 'Watchlist',
  pin: 'Keep on top',
  unpin: 'Stop keeping on top',
  pinUnavailable: "This system can't keep windows on top",
  dock: 'Dock',
  dockTooltip: 'Back to the main window',
  signInElsewhere: 'Sign in from the main window',
  openedHint: 'The chart has a window of its own',
  openedHintDetail:
    'What you draw there appears in the main window when you close it. Open windows return at the next start.',
}
