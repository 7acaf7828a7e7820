/**
 * English text for the empty state, before stocks have been chosen.
 */
export default {
  empty: 'No stocks chosen yet',
}
