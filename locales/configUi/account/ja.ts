/**
 * Words the sign-in and account panels in Japanese; each close label names the screen it closes.
 */
export default {
  authTitle: 'ログインまたは新規登録',
  authDesc: 'ログインすると、リアルタイムの相場と自分のワークスペースを利用できます。',
  centerTitle: 'アカウント',
  centerDesc: 'アカウントの確認とログアウトができます。',
  closeAuthAria: 'ログイン画面を閉じる',
  closeCenterAria: 'アカウント画面を閉じる',
  signOut: 'ログアウト',
}
