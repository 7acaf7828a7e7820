export default {
  noTimeframeData: 'この時間足のデータがありません',
  loadFailed: '振り返りを読み込めませんでした。もう一度お試しください。',
  singleChartOnly: '先に1画面表示に切り替えてください',
  openFailed: 'この振り返りを開けませんでした',
}
