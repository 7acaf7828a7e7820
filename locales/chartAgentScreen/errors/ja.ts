/**
 * Japanese reasons why a stock search gives no result; runFailed and the two warming texts invite
 * another try later.
 */
export default {
  invalidSpec: 'スクリーニング条件を読み取れませんでした',
  runFailed: '検索を完了できませんでした。しばらくしてから再試行してください。',
  industryUnavailable: '業種データは現在利用できません',
  conceptUnavailable: 'テーマのデータは現在利用できません',
  auctionUnavailable: '当日の寄り付き結果はまだ出ていません',
  usDataWarming: '米国株のデータを準備中です。しばらくしてから再試行してください。',
  hkDataWarming: '香港株のデータを準備中です。しばらくしてから再試行してください。',
  replayUnavailable: 'リプレイとトレーニングの間は検索できません',
}
