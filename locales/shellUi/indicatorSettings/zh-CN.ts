/**
 * Simplified Chinese texts for indicator settings; decrease and increase must not be swapped.
 */
export default {
  done: '完成',
  stepperDecrease: '减少',
  stepperIncrease: '增加',
  dowAnalysisWindowAll: '全部',
}
