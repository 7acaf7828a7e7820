/**
 * Words the instrument switch notice, chart titles and sign-out dialog in Korean. 종목 follows
 * {name} to mark it as an instrument.
 */
export default {
  symbolCatalog: {
    autoSwitched: '{name} 종목의 거래가 종료되어 다른 종목으로 전환했습니다',
  },
  lifecycle: {
    chartTitle: '{symbol} · 차트',
    chartTitleWithName: '{name} {symbol} · 차트',
  },
  guardedExit: {
    logoutConfirmTitle: '로그아웃할까요?',
    logoutConfirmMessage: '이 기기에서 실시간 시세와 동기화가 중지됩니다.',
    logoutConfirmDetail: '다시 로그인하면 작업 공간이 복원됩니다.',
    logoutConfirmOk: '로그아웃',
    logoutConfirmCancel: '취소',
  },
}
