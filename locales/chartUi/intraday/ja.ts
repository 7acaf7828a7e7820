/**
 * Japanese intraday view texts; noMinutes means not yet, while unavailable means {name} has no
 * such view.
 */
export default {
  title: '日中足',
  dayCount: '表示日数',
  days: '{count}日',
  needsSignIn: '日中足を見るにはログインしてください',
  needsSignInHint: '分単位の価格と板寄せの表示にはアカウントが必要です。',
  signIn: 'ログイン',
  noMinutes: '日中足のデータはまだありません',
  unavailable: '{name}には日中足がありません',
  noReplay: '日中足ではリプレイできません',
}
