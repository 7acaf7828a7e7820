/**
 * English lead-in for an analysis's limits; the colon is included.
 */
export default {
  title: 'Limits:',
}
