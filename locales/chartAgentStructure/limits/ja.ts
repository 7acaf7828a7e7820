/**
 * Japanese lead-in for an analysis's limits; the full-width colon is included.
 */
export default {
  title: '留意点：',
}
