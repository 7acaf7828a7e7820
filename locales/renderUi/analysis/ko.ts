export default {
  moreSignals: '신호 {count}개 더 있음',
}
