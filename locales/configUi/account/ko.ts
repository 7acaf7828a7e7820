/**
 * Words the sign-in and account panels in Korean; each close label names the window it closes.
 */
export default {
  authTitle: '로그인 또는 회원가입',
  authDesc: '로그인하면 실시간 시세와 나만의 작업 공간을 이용할 수 있습니다.',
  centerTitle: '계정',
  centerDesc: '계정을 확인하거나 로그아웃합니다.',
  closeAuthAria: '로그인 창 닫기',
  closeCenterAria: '계정 창 닫기',
  signOut: '로그아웃',
}
