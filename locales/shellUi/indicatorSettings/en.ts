/**
 * English texts for indicator settings; the stepper words name its two opposite directions.
 */
export default {
  done: 'Done',
  stepperDecrease: 'Decrease',
  stepperIncrease: 'Increase',
  dowAnalysisWindowAll: 'All',
}
