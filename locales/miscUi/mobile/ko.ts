/**
 * Korean phone wording; the stalled price notice has a short form and a full sentence form.
 */
export default {
  pullToRefresh: '당겨서 새로고침',
  releaseToRefresh: '놓으면 새로고침',
  refreshFailed: '새로고침하지 못했습니다: {message}',
  offline: '연결이 없습니다. 이미 불러온 내용은 볼 수 있습니다.',
  marketStalled: '시세 갱신 중단',
  marketStalledLong: '현재 시세가 갱신되지 않습니다',
  marketLoadingLong: '시세를 불러오는 데 시간이 걸리고 있습니다…',
}
