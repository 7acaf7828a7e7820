/**
 * Japanese texts for indicator settings, with verbs for stepping a value down or up.
 */
export default {
  done: '完了',
  stepperDecrease: '減らす',
  stepperIncrease: '増やす',
  dowAnalysisWindowAll: 'すべて',
}
