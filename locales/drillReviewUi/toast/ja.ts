/**
 * Japanese messages for a review that fails to open or load.
 */
export default {
  noTimeframeData: 'この時間足のデータがありません',
  loadFailed: '振り返りを読み込めませんでした。再試行してください。',
  singleChartOnly: '先に1画面表示に切り替えてください',
  openFailed: 'この振り返りを開けませんでした',
}
