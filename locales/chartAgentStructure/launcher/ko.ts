/**
 * Korean label for the control that starts a structure analysis.
 */
export default {
  run: '구조 분석',
}
