/**
 * Traditional Chinese notice that an analysis needs chart results before questions.
 */
export default {
  resultsUnavailable: '你要詢問的分析在目前圖表上還沒有結果。請先在圖表上開啟。',
}
