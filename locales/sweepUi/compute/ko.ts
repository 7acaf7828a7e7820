/**
 * Korean compute task errors; {ms} must be given in milliseconds.
 */
export default {
  unknownTaskType: '등록되지 않은 작업 유형: {type}',
  timeout: '작업 시간이 초과되었습니다({ms}ms)',
  analysisPoolUnavailable: '분석 워커를 사용할 수 없습니다.',
}
