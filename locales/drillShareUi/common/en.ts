/**
 * English loading text and the name of the daily timeframe.
 */
export default {
  loading: 'Loading…',
  tfDay: 'Daily',
}
