/**
 * Counts extra or collapsed signals in Simplified Chinese, using 个 throughout.
 */
export default {
  moreSignals: '另有 {count} 个信号',
  moreMarkers: '另有 {count} 个',
  foldedSignals: '已折叠 {count} 个信号',
}
