/**
 * English top-level Agent texts; binding joins symbol and interval with a space.
 */
export default {
  binding: '{symbol} {interval}',
  backAdjusted: 'Back-adjusted',
  title: 'Agent',
  followUpsAria: 'Go on with',
}
