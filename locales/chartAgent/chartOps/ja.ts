/**
 * Japanese states of a chart operation; `pending` says it awaits confirmation.
 */
export default {
  err: {
    chartChanged: 'チャートが変わりました。元のチャートに戻すか、もう一度質問してください。',
  },
  opState: {
    pending: '確認待ち',
    applied: '適用済み',
  },
}
