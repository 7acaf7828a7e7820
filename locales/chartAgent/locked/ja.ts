/**
 * Japanese locked-view texts; being signed out and switched off read differently.
 */
export default {
  loginTitle: 'チャートについて質問',
  loginBody: '質問するにはログインしてください。',
  login: 'ログイン',
  notOpenTitle: 'エージェントは利用できません',
  notOpenBody: 'サービス側で現在オフになっています。',
}
