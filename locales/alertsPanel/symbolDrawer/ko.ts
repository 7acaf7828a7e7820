/**
 * Korean texts for alerts per instrument; the counter 개 follows {count} for one or many.
 */
export default {
  count: '{count}개 종목',
  noAlerts: '시세 알림이 없습니다',
  stat: '알림 {count}개',
  enabled: '사용 {count}개',
  backtest: '전략 {count}개',
  triggered: '발생 {count}개',
  deleteAll: '모두 삭제',
  deleteAllConfirm: '이 종목의 시세 알림을 모두 삭제할까요?',
  suspended: '거래정지',
  expired: '만기',
}
