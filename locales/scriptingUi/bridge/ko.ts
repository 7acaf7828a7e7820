/**
 * Korean engine status lines, with {lang} set before the word 엔진.
 */
export default {
  engineLoading: '{lang} 엔진을 불러오는 중입니다.',
  engineNotReady: '{lang} 엔진이 아직 준비되지 않았습니다. 잠시 후 다시 실행하세요.',
  runFailed: '스크립트가 완료되지 않았습니다. 다시 실행하세요.',
}
