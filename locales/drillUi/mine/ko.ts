/**
 * Korean texts that ask for a sign-in, and the empty list's title.
 */
export default {
  loginTitle: '기록은 계정에 저장됩니다',
  loginHint: '로그인하면 오늘의 문제에 도전하고 성적을 남길 수 있습니다.',
  loginAction: '로그인',
  emptyTitle: '아직 문제가 없습니다',
}
