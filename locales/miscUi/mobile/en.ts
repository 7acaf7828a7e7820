/**
 * Phone wording for pull-to-refresh, lost connections and stalled prices. The offline text
 * promises that content loaded earlier remains visible.
 */
export default {
  pullToRefresh: 'Pull to refresh',
  releaseToRefresh: 'Release to refresh',
  refreshFailed: 'Could not refresh: {message}',
  offline: 'No connection. What was loaded before stays in view.',
  marketStalled: 'Prices are paused',
  marketStalledLong: 'Prices are not being updated at the moment',
  marketLoadingLong: 'Prices take longer than usual to load…',
}
