export default {
  pullToRefresh: 'Pull to refresh',
  releaseToRefresh: 'Release to refresh',
  refreshFailed: 'Could not refresh: {message}',
}
