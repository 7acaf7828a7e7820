/**
 * Supplies the English texts for loading bars, separating a final answer (noEarlierData, with no
 * retry advice) from passing states such as earlierNotFound, which ask the user to try later.
 */
export default {
  queueFull: 'Too many market data requests are waiting. Try again in a moment.',
  offlineNoCache: 'You are offline, and this device has no bars of this instrument. Reconnect to load them.',
  klineWarmingRetry: 'The bars are still being prepared. Try again in a moment.',
  offlineNoEarlier: 'Earlier bars cannot be loaded while you are offline',
  noEarlierData: 'No earlier bars',
  degradedRetryable: 'Earlier bars are unavailable right now. Try again later.',
  earlierNotFound: 'No earlier bars were found. Try again later.',
  backgroundUpdateFailed: 'Failed to refresh the bars',
}
