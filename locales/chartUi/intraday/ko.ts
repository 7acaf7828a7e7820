/**
 * Korean intraday view texts; 종목은 after {name} avoids a particle that depends on the name's
 * ending.
 */
export default {
  title: '당일',
  dayCount: '표시 일수',
  days: '{count}일',
  needsSignIn: '로그인하면 당일 차트를 볼 수 있습니다',
  needsSignInHint: '분 단위 시세와 동시호가는 계정이 필요합니다.',
  signIn: '로그인',
  noMinutes: '당일 데이터가 아직 없습니다',
  unavailable: '{name} 종목은 당일 차트를 지원하지 않습니다',
  noReplay: '당일 차트에서는 리플레이할 수 없습니다',
}
