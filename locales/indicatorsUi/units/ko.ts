/**
 * Korean unit for a number of bars, the word for bar.
 */
export default {
  bars: '봉',
}
