/**
 * Traditional Chinese states of a chart operation; `pending` says it awaits confirmation.
 */
export default {
  err: {
    chartChanged: '圖表已變更。請切回原圖表或重新提問。',
  },
  opState: {
    pending: '待確認',
    applied: '已套用',
  },
}
