/**
 * Simplified Chinese progress and cancel texts for turning speech into text.
 */
export default {
  processing: '正在转为文字…',
  cancelProcessing: '取消',
}
