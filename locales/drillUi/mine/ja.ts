/**
 * Japanese texts that ask for a sign-in, and the empty list's title.
 */
export default {
  loginTitle: '記録はアカウントに保存されます',
  loginHint: 'ログインすると今日の問題に挑戦でき、成績が残ります。',
  loginAction: 'ログイン',
  emptyTitle: 'まだ問題がありません',
}
