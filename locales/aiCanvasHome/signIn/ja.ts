/**
 * Japanese sign-in prompt, explaining that canvases and results live in the account.
 */
export default {
  title: 'ログインするとキャンバスを使えます',
  hint: 'キャンバスと実行結果はアカウントに保存されます。',
  action: 'ログイン',
}
