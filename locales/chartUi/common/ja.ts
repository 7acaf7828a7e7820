export default {
  gradeHigh: '高',
  gradeMid: '中',
  gradeLow: '低',
  cancel: 'キャンセル',
  save: '保存',
  close: '閉じる',
}
