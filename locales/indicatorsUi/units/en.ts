/**
 * English unit for a number of bars, in the plural.
 */
export default {
  bars: 'bars',
}
