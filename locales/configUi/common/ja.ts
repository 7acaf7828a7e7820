/**
 * Gives the Japanese sign-in prompts, errors and consent text. The verb of consent stands in
 * termsDisclaimer, after the document names, so termsRead holds just the subject.
 */
export default {
  enterPassword: 'パスワードを入力してください',
  loginFailed: 'ログインできませんでした',
  loginFailedNetwork: 'ログインできませんでした。ネットワークを確認して再試行してください。',
  securityCheck: 'セキュリティ確認',
  generating: '確認を準備中…',
  captchaRetry: 'セキュリティ確認を再読み込み',
  termsRead: '私は',
  termsAnd: 'および',
  riskDisclaimer: 'リスクに関する説明',
  termsDisclaimer: 'に同意し、投資助言ではないことを理解しました。',
}
