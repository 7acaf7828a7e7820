export default {
  beijingTime: '北京時間',
  localTime: '現地時間',
  undo: '元に戻す',
  copied: 'コピーしました',
  copyFailedHint: 'コピーできませんでした。文字を選択してコピーしてください。',
  listSeparator: '、',
  missing: '—',
  notProvided: '記載なし',
}
