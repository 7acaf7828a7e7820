/**
 * Japanese account texts; the login tooltip gives the benefits, simulated prices and sync.
 */
export default {
  login: 'ログイン',
  loginTooltip: 'ログインするとシミュレーション相場と同期を利用できます',
  loginAria: 'ログイン',
  menuAria: 'アカウントメニュー',
  avatarAlt: 'プロフィール画像',
  defaultName: 'ユーザー',
  manageAccount: 'アカウント管理',
  logout: 'ログアウト',
}
