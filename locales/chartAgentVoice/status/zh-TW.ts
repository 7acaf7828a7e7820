/**
 * Traditional Chinese progress and cancel texts for turning speech into text.
 */
export default {
  processing: '正在轉為文字…',
  cancelProcessing: '取消',
}
