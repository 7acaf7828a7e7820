/**
 * Traditional Chinese general Agent texts; binding joins symbol and interval.
 */
export default {
  binding: '{symbol} {interval}',
  backAdjusted: '向後還原',
  title: 'Agent',
  followUpsAria: '繼續提問',
}
