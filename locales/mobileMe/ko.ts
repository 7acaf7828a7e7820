/**
 * Korean personal page wording; appearanceTheme reads 화면 테마, the screen theme.
 */
export default {
  notLoggedIn: '로그인하지 않음',
  tapToLogin: '탭하여 로그인',
  appearanceTheme: '화면 테마',
  language: '언어',
  chartSettings: '차트 설정',
  addToHome: '홈 화면에 추가',
  education: '학습',
}
