/**
 * Gives the Simplified Chinese sign-in prompts, errors and consent text. The consent fragments
 * need no edge spaces, and termsDisclaimer opens with the joining comma.
 */
export default {
  enterPassword: '请输入密码',
  loginFailed: '登录失败',
  loginFailedNetwork: '登录失败，请检查网络后重试',
  securityCheck: '安全验证',
  generating: '正在准备验证…',
  captchaRetry: '重新加载安全验证',
  termsRead: '我已阅读并同意',
  termsAnd: '和',
  riskDisclaimer: '风险揭示',
  termsDisclaimer: '，知悉所有内容均不构成投资建议。',
}
