/**
 * Introduces solo practice in Korean, including the daily-bar limit when signed out.
 */
export default {
  title: '가려진 과거 시세로 연습',
  rule: '종목과 날짜를 가린 과거의 모의 시세를 한 봉씩 거래합니다.',
  guestNote: '로그아웃 상태에서는 일봉만 제공되며 기록은 이 기기에 남습니다.',
  modeCurrent: '이 차트 사용',
  modeCurrentHint: '이 차트의 봉을 골라 거기서부터 거래',
}
