/**
 * Korean timeframe heading, worded as "by period" rather than a bare noun.
 */
export default {
  title: '주기별',
}
