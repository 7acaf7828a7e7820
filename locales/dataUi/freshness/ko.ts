/**
 * Tells in Korean how current the chart data is, with short states such as 지연 beside longer
 * explanations that have to agree with them.
 */
export default {
  notSelected: '종목 미선택',
  loading: '불러오는 중…',
  updating: '갱신 중…',
  cache: '캐시',
  localCache: '이 기기에 저장된 봉',
  realtime: '실시간',
  officialRealtime: '실시간 시세 데이터',
  realtimeUpdating: '이전 봉을 갱신하고 있습니다',
  delayed: '지연',
  historicalMinute: '분봉이 시장보다 늦을 수 있습니다',
  minuteCache: '캐시된 분봉',
}
