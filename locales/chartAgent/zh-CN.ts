/**
 * Simplified Chinese general Agent texts; binding joins symbol and interval.
 */
export default {
  binding: '{symbol} {interval}',
  backAdjusted: '后复权',
  title: 'Agent',
  followUpsAria: '继续提问',
}
