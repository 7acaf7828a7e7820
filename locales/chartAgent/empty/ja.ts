/**
 * Japanese empty-view texts; the sign-in sentence and its action label are separate.
 */
export default {
  title: 'チャートについて質問',
  description: '表示中のチャートについて答え、数字には出典を付けます。',
  signIn: '質問するにはログインしてください。',
  signInAction: 'ログイン',
}
