/**
 * Korean locked-view texts; the unavailable case has no action label.
 */
export default {
  loginTitle: '차트에 대해 질문하기',
  loginBody: '질문하려면 로그인하세요.',
  login: '로그인',
  notOpenTitle: '에이전트를 사용할 수 없습니다',
  notOpenBody: '서비스에서 현재 꺼져 있습니다.',
}
