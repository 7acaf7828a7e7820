/**
 * Japanese text for the empty state, before stocks have been chosen.
 */
export default {
  empty: 'まだ銘柄が選ばれていません',
}
