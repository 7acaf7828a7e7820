/**
 * Traditional Chinese general control words; save is 儲存, unlike the Simplified 保存.
 */
export default {
  gradeHigh: '高',
  gradeMid: '中',
  gradeLow: '低',
  cancel: '取消',
  save: '儲存',
  close: '關閉',
  hide: '隱藏',
  show: '顯示',
  remove: '移除',
  settings: '設定',
  resultsOf: '{name} 的辨識結果',
}
