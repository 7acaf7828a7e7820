/**
 * Japanese unit for a number of bars, a counter word.
 */
export default {
  bars: '本',
}
