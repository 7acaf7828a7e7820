/**
 * Counts extra or collapsed signals in Traditional Chinese, using 個 throughout.
 */
export default {
  moreSignals: '另有 {count} 個訊號',
  moreMarkers: '另有 {count} 個',
  foldedSignals: '已收合 {count} 個訊號',
}
