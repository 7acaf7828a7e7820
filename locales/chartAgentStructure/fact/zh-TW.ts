/**
 * Traditional Chinese indicator facts; averages counts the moving averages lying below.
 */
export default {
  averages: '高於 {above}/{total} 條均線',
  rsi: 'RSI {value}',
}
