/**
 * Introduces solo practice in Japanese, including the daily-bar limit when signed out.
 */
export default {
  title: '伏せた過去相場で練習',
  rule: '銘柄名と日付を伏せた過去のシミュレーション相場を、1本ずつ取引します。',
  guestNote: 'ログインしていない場合は日足のみで、記録はこの端末に残ります。',
  modeCurrent: 'このチャートを使う',
  modeCurrentHint: 'このチャートの足を選び、そこから取引する',
}
