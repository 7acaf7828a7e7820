export default {
  binding: '{symbol} {interval}',
  backAdjusted: 'Back-adjusted',
  title: 'Agent',
}
