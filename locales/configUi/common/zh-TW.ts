/**
 * Gives the Traditional Chinese sign-in prompts, errors and consent text. The consent fragments
 * need no edge spaces, and termsDisclaimer opens with the joining comma.
 */
export default {
  enterPassword: '請輸入密碼',
  loginFailed: '登入失敗',
  loginFailedNetwork: '登入失敗，請檢查網路後重試',
  securityCheck: '安全驗證',
  generating: '正在準備驗證…',
  captchaRetry: '重新載入安全驗證',
  termsRead: '我已閱讀並同意',
  termsAnd: '和',
  riskDisclaimer: '風險揭示',
  termsDisclaimer: '，知悉所有內容均不構成投資建議。',
}
