/**
 * Traditional Chinese texts for indicator settings, with one word for each stepper direction.
 */
export default {
  done: '完成',
  stepperDecrease: '減少',
  stepperIncrease: '增加',
  dowAnalysisWindowAll: '全部',
}
