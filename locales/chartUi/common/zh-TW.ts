export default {
  gradeHigh: '高',
  gradeMid: '中',
  gradeLow: '低',
  cancel: '取消',
  save: '儲存',
  close: '關閉',
}
