/**
 * Korean account texts, covering signing in, the account menu and signing out.
 */
export default {
  login: '로그인',
  loginTooltip: '로그인하면 모의 시세와 동기화를 이용할 수 있습니다',
  loginAria: '로그인',
  menuAria: '계정 메뉴',
  avatarAlt: '프로필 사진',
  defaultName: '사용자',
  manageAccount: '계정 관리',
  logout: '로그아웃',
}
