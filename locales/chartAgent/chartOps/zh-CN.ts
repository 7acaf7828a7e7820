/**
 * Simplified Chinese states of a chart operation; `pending` says it awaits confirmation.
 */
export default {
  err: {
    chartChanged: '图表已变化。请切回原图表或重新提问。',
  },
  opState: {
    pending: '待确认',
    applied: '已应用',
  },
}
