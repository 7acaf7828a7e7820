/**
 * Simplified Chinese notice that an analysis needs chart results before questions.
 */
export default {
  resultsUnavailable: '你要询问的分析在当前图表上还没有结果。请先在图表上打开。',
}
