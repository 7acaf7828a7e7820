/**
 * Holds the Japanese bar-loading texts; offlineNoCache covers a device without any bars of the
 * instrument, offlineNoEarlier only the older ones.
 */
export default {
  queueFull: '待機中の相場データのリクエストが多すぎます。しばらくしてから再試行してください。',
  offlineNoCache:
    'オフラインのため取得できません。この端末にもこの銘柄のローソク足はありません。接続してから再試行してください。',
  klineWarmingRetry: 'ローソク足はまだ準備中です。しばらくしてから再試行してください。',
  offlineNoEarlier: 'オフラインのため過去のローソク足を読み込めません',
  noEarlierData: 'これより前のローソク足はありません',
  degradedRetryable: '過去のローソク足を現在取得できません。しばらくしてから再試行してください。',
  earlierNotFound: '過去のローソク足が見つかりませんでした。しばらくしてから再試行してください。',
  backgroundUpdateFailed: 'ローソク足を更新できませんでした',
}
