/**
 * Simplified Chinese text for the empty state, before stocks are chosen.
 */
export default {
  empty: '还没选股票',
}
