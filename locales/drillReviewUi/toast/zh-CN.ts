/**
 * Simplified Chinese messages for a review that fails to open or load.
 */
export default {
  noTimeframeData: '该周期没有数据',
  loadFailed: '复盘加载失败，请重试。',
  singleChartOnly: '请先切换到单图布局',
  openFailed: '无法打开该复盘',
}
