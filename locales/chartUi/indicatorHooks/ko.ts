/**
 * Korean messages for bar loading and drawing sets; historyIncomplete asks for patience, while
 * historyLoadError offers a retry by scrolling.
 */
export default {
  renderFailed: '봉을 그리지 못했습니다',
  historyLoadError: '이전 봉을 불러오지 못했습니다. 다시 스크롤하면 재시도합니다.',
  historyLoadFailed: '이전 봉을 불러오지 못했습니다',
  historyIncomplete: '이전 봉이 아직 준비되지 않았습니다. 잠시 후 다시 시도하세요.',
  historyNoPage: '지금은 이전 봉이 없습니다',
  historyNoCursor: '더 이상 봉을 찾지 못했습니다',
  replaceDrawingSet: '드로잉 세트로 교체',
  appendDrawingSet: '드로잉 세트 추가',
}
