export default {
  moreSignals: '另有 {count} 個訊號',
}
