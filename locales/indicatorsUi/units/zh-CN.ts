/**
 * Simplified Chinese unit for a number of bars, a measure word.
 */
export default {
  bars: '根',
}
