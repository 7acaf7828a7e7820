/**
 * Korean loading text and the name of the daily timeframe.
 */
export default {
  loading: '불러오는 중…',
  tfDay: '일봉',
}
