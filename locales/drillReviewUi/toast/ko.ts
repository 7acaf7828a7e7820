/**
 * Korean messages for a review that fails to open or load.
 */
export default {
  noTimeframeData: '이 주기의 데이터가 없습니다',
  loadFailed: '복기를 불러오지 못했습니다. 다시 시도하세요.',
  singleChartOnly: '먼저 단일 차트로 전환하세요',
  openFailed: '이 복기를 열 수 없습니다',
}
