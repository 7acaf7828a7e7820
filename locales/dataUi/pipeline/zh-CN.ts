/**
 * Holds the Simplified Chinese bar-loading texts, where only noEarlierData says that older bars do
 * not exist.
 */
export default {
  queueFull: '排队中的行情请求过多，请稍后重试。',
  offlineNoCache: '网络已断开，本机没有该标的的 K 线。请联网后重试。',
  klineWarmingRetry: 'K 线仍在准备中，请稍后重试。',
  offlineNoEarlier: '网络已断开，无法加载更早的 K 线',
  noEarlierData: '没有更早的 K 线',
  degradedRetryable: '更早的 K 线暂时无法获取，请稍后重试。',
  earlierNotFound: '未找到更早的 K 线，请稍后重试。',
  backgroundUpdateFailed: 'K 线刷新失败',
}
