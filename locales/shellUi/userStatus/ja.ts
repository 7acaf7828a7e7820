export default {
  login: 'ログイン',
  loginTooltip: 'ログインするとリアルタイム価格と同期を利用できます',
  loginAria: 'ログイン',
  menuAria: 'アカウントメニュー',
  avatarAlt: 'プロフィール画像',
  defaultName: 'ユーザー',
  manageAccount: 'アカウント管理',
  logout: 'ログアウト',
}
