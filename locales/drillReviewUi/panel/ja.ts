/**
 * Japanese labels for the account at one bar; `flat` means no position.
 */
export default {
  aria: 'この足の口座',
  position: 'ポジション',
  pending: '約定待ち',
  flat: 'なし',
  avgCost: '取得価格',
  nextOpen: '次の始値',
  orderAdd: '積み増し',
  orderReduce: '一部決済',
  roundPnl: 'ラウンド',
  realized: '確定分',
  questionReturn: '問題全体',
}
