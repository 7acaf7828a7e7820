/**
 * English messages for a review that cannot be opened or loaded yet.
 */
export default {
  noTimeframeData: 'There are no bars of this timeframe',
  loadFailed: 'The review could not be loaded. Try again.',
  singleChartOnly: 'Switch to a single chart first',
  openFailed: 'This review could not be opened',
}
