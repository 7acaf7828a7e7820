/**
 * Japanese quote status wording; quoteMissing reports no price, quoteUnavailable a failed load.
 */
export default {
  loading: '読み込み中…',
  notSelected: '銘柄未選択',
  quoteMissing: 'この銘柄の価格がありません',
  quoteUnavailable: '価格を読み込めませんでした',
  delayed: '遅延',
  delayedDetail: '最後に受信した価格を表示中',
  offline: 'オフライン',
  offlineDetail: '価格をまだ受信していません',
}
