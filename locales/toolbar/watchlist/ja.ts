/**
 * Says in Japanese that a watchlist import had nothing to add.
 */
export default {
  nothingToImport: '追加する銘柄はありませんでした',
}
