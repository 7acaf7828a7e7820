/**
 * English states of a chart operation, and the error when the chart has changed.
 */
export default {
  err: {
    chartChanged: 'The chart has changed since. Go back to it or ask again.',
  },
  opState: {
    pending: 'Waiting',
    applied: 'Applied',
  },
}
