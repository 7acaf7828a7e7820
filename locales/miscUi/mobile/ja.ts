/**
 * Japanese phone wording; refreshFailed ends with {message}, so the reason follows a full-width
 * colon.
 */
export default {
  pullToRefresh: '引っ張って更新',
  releaseToRefresh: '離して更新',
  refreshFailed: '更新できませんでした：{message}',
  offline: '接続がありません。読み込み済みの内容は表示できます。',
  marketStalled: '株価の更新が停止中',
  marketStalledLong: '現在、価格は更新されていません',
  marketLoadingLong: '価格の読み込みに時間がかかっています…',
}
