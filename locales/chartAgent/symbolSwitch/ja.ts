/**
 * Japanese texts for switching a chart's instrument and back. An unconfirmed switch is kept apart
 * from a failed one, and undo leaves a chart that has moved on as it is.
 */
export default {
  aria: '銘柄の切り替え',
  proposal: '{name}（{symbol}）',
  onChart: 'チャート{number}',
  undo: '元の銘柄に戻す',
  actionIncomplete: 'ここからこの銘柄を開けません。もう一度質問してください。',
  unconfirmedCheck: '銘柄を開いたかどうか確認できていません。先に確認してください。',
  unconfirmed: '銘柄を開いたかどうか確認できません',
  chartChanged: 'チャートが変わっています。銘柄を直接開くか、もう一度質問してください。',
  undoChartChanged: 'チャートは別の銘柄に変わっているため、そのままにしました',
  undoUnresolved: '元の銘柄が見つかりません',
  undoFailed: '元の銘柄に戻せませんでした',
  notApplied: '元に戻すものはありません',
  nothingToSave: '完了する処理はありません',
  stopped: 'チャートを変更する前に停止しました',
  storageUnavailable:
    'ブラウザーに記録を残せないため、チャートを変更していません。ストレージを空けてから再試行してください。',
}
