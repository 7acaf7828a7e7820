export default {
  pullToRefresh: '당겨서 새로고침',
  releaseToRefresh: '놓으면 새로고침',
  refreshFailed: '새로고침하지 못했습니다: {message}',
}
