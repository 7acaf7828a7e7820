/**
 * Traditional Chinese personal page wording; addToHome says 加入主畫面, for the home screen.
 */
export default {
  notLoggedIn: '未登入',
  tapToLogin: '點按登入',
  appearanceTheme: '外觀',
  language: '語言',
  chartSettings: '圖表設定',
  addToHome: '加入主畫面',
  education: '學堂',
}
