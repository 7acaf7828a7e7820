/**
 * Korean lead-in for an analysis's limits; the colon is included.
 */
export default {
  title: '한계:',
}
