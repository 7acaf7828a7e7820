/**
 * Simplified Chinese indicator facts; averages counts the moving averages lying below.
 */
export default {
  averages: '高于 {above}/{total} 条均线',
  rsi: 'RSI {value}',
}
