/**
 * Japanese texts for a stock search result; relaxation gives the number of matches once
 * {condition} is dropped.
 */
export default {
  title: '検索結果',
  matched: '{total} 銘柄中 {count} 銘柄が該当',
  empty: '{total} 銘柄のうち、すべての条件を満たすものはありません',
  relaxation: '「{condition}」を外すと {count} 銘柄',
  expand: '{count} 銘柄すべてを表示',
  open: '{name}を開く',
  rerun: '再検索',
  edit: '条件を変更',
  remove: '結果を削除',
  addToWatchlist: 'ウォッチリストに追加',
  noGroup: 'ウォッチリスト',
  watchlistAdded: '{count} 銘柄を追加しました',
}
