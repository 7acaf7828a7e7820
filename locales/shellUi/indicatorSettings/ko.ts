/**
 * Korean texts for indicator settings; 전체 means the whole range, with no limit.
 */
export default {
  done: '완료',
  stepperDecrease: '줄이기',
  stepperIncrease: '늘리기',
  dowAnalysisWindowAll: '전체',
}
