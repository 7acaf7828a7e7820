/**
 * Japanese texts for the list of holdings; `value` and `profit` each name two figures in order.
 */
export default {
  empty: '保有銘柄がありません',
  emptyHint: '追加すると、毎日の損益がわかります。',
  signIn: 'ログインすると価格が表示されます。記録はこの端末に保存されています。',
  today: '本日の損益',
  total: '評価損益',
  quantity: '数量',
  value: '評価額/現在値',
  profit: '本日/評価',
  sold: '売却済み',
  deleted: '{name}を削除しました',
}
