/**
 * Japanese personal page wording; tapToLogin tells signed-out users what to do.
 */
export default {
  notLoggedIn: '未ログイン',
  tapToLogin: 'タップしてログイン',
  appearanceTheme: '外観',
  language: '言語',
  chartSettings: 'チャート設定',
  addToHome: 'ホーム画面に追加',
  education: '学習',
}
