export default {
  moreSignals: '另有 {count} 个信号',
}
