/**
 * Korean general control words; {name} leads the results heading without a particle.
 */
export default {
  gradeHigh: '높음',
  gradeMid: '보통',
  gradeLow: '낮음',
  cancel: '취소',
  save: '저장',
  close: '닫기',
  hide: '숨기기',
  show: '표시',
  remove: '제거',
  settings: '설정',
  resultsOf: '{name} 감지 결과',
}
