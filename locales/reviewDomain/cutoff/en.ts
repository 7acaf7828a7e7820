/**
 * States in English how current the review data is; historical fixes 23:59:59, so {date} supplies
 * the day alone.
 */
export default {
  realtime: 'After-close review · refreshed daily at {time} ({zone})',
  historical: 'Data up to {date} 23:59:59 ({zone})',
  invalid: 'The review date is not valid ({zone})',
  sourceBlocked: 'Live data is not shown',
  sourceRealtime: 'Latest data',
}
