/**
 * Japanese label for the control that starts a structure analysis.
 */
export default {
  run: '構造を分析',
}
