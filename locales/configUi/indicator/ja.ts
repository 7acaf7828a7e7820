/**
 * Words the indicator picker in Japanese. {name} comes before its particle, as in {name}の設定, so
 * its place differs from English while its spelling must not.
 */
export default {
  search: '名前やコードで検索',
  editParams: '設定',
  editParamsAria: '{name}の設定',
  addAndEdit: '追加して設定',
  enterAdds: 'Enterで{name}を追加',
  enterRemoves: 'Enterで{name}を削除',
  emptySearch: '該当するインジケーターはありません',
  emptySearchHint: '短い名前や、RSIなどのコードで検索してください。',
  emptyActive: 'チャートにインジケーターはありません',
  emptyActiveHint: '他のカテゴリーから選ぶと追加されます。',
  emptyFavorites: 'お気に入りはまだありません',
  emptyFavoritesHint: '星を付けたインジケーターがここに並びます。',
}
