/**
 * Simplified Chinese general control words, with {name} leading the results heading.
 */
export default {
  gradeHigh: '高',
  gradeMid: '中',
  gradeLow: '低',
  cancel: '取消',
  save: '保存',
  close: '关闭',
  hide: '隐藏',
  show: '显示',
  remove: '移除',
  settings: '设置',
  resultsOf: '{name} 的识别结果',
}
