/**
 * Korean texts for one instrument's alerts; the confirming labels turn the action into a 하기 form.
 */
export default {
  listAria: '이 종목의 시세 알림',
  ruleCount: '{symbol} 시세 알림: {count}개',
  empty: '아직 없습니다.',
  pause: '일시 중지',
  resume: '다시 시작',
  confirmPause: '일시 중지하기',
  confirmResume: '다시 시작하기',
  manageElsewhere: '시세 알림 패널에서 변경하세요',
}
