/**
 * Simplified Chinese label for the control that starts a structure analysis.
 */
export default {
  run: '分析图表结构',
}
