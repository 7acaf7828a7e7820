/**
 * Korean data cutoff lines; the end time is fixed text after {date}.
 */
export default {
  realtime: '장 마감 후 복기 · 매일 {time} 갱신({zone})',
  historical: '{date} 23:59:59까지의 데이터({zone})',
  invalid: '복기 날짜가 올바르지 않습니다({zone})',
  sourceBlocked: '실시간 데이터를 표시하지 않습니다',
  sourceRealtime: '최신 데이터',
}
