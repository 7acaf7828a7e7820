/**
 * Japanese general control words; in resultsOf, {name} comes first, followed by の.
 */
export default {
  gradeHigh: '高',
  gradeMid: '中',
  gradeLow: '低',
  cancel: 'キャンセル',
  save: '保存',
  close: '閉じる',
  hide: '非表示',
  show: '表示',
  remove: '削除',
  settings: '設定',
  resultsOf: '{name}の検出結果',
}
