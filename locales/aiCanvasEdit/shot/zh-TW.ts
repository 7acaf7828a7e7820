/**
 * Traditional Chinese text for the empty state, before stocks are chosen.
 */
export default {
  empty: '還沒選股票',
}
