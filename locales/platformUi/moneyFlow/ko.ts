/**
 * Words the money flow update status in Korean. Dated variants open with {date} 기준, then the
 * waiting or countdown text.
 */
export default {
  title: '공식 자금 흐름',
  updated: '{date} 기준',
  waitingToday: '오늘 데이터를 기다리는 중입니다',
  waitingTodayWithDate: '{date} 기준. 오늘 데이터를 기다리는 중입니다.',
  countdownToday: '갱신까지 {countdown}',
  countdownTodayWithDate: '{date} 기준 · 갱신까지 {countdown}',
  countdownNextDay: '다음 갱신 {date}, {countdown} 남음',
  countdownDays: '{days}일 {clock}',
  nextTradingDay: '다음 거래일 {hour}:00에 갱신',
}
