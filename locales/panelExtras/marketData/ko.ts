/**
 * Korean quote status wording; delayed still shows a quote, offline has none.
 */
export default {
  loading: '불러오는 중…',
  notSelected: '종목 미선택',
  quoteMissing: '이 종목의 시세가 없습니다',
  quoteUnavailable: '시세를 불러오지 못했습니다',
  delayed: '지연',
  delayedDetail: '마지막으로 받은 시세 표시 중',
  offline: '오프라인',
  offlineDetail: '아직 시세를 받지 못했습니다',
}
