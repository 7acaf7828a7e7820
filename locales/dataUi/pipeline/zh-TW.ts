/**
 * Holds the Traditional Chinese bar-loading texts, using 棒 for a bar where Simplified Chinese uses
 * 线.
 */
export default {
  queueFull: '排隊中的行情請求過多，請稍後重試。',
  offlineNoCache: '網路已中斷，本機沒有此標的的 K 棒。請連線後重試。',
  klineWarmingRetry: 'K 棒仍在準備中，請稍後重試。',
  offlineNoEarlier: '網路已中斷，無法載入更早的 K 棒',
  noEarlierData: '沒有更早的 K 棒',
  degradedRetryable: '更早的 K 棒暫時無法取得，請稍後重試。',
  earlierNotFound: '找不到更早的 K 棒，請稍後重試。',
  backgroundUpdateFailed: 'K 棒更新失敗',
}
