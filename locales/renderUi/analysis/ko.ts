/**
 * Counts extra or collapsed signals in Korean, using 개 for any number.
 */
export default {
  moreSignals: '신호 {count}개 더 있음',
  moreMarkers: '외 {count}개',
  foldedSignals: '신호 {count}개 접힘',
}
