/**
 * Simplified Chinese personal page wording; education reads as a school, 学堂.
 */
export default {
  notLoggedIn: '未登录',
  tapToLogin: '点按登录',
  appearanceTheme: '外观',
  language: '语言',
  chartSettings: '图表设置',
  addToHome: '添加到主屏幕',
  education: '学堂',
}
