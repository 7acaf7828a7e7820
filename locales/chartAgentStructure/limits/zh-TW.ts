/**
 * Traditional Chinese lead-in for an analysis's limits; the colon is included.
 */
export default {
  title: '侷限：',
}
