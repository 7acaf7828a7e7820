/**
 * Korean indicator facts; averages shows how many moving averages lie below.
 */
export default {
  averages: '이평선 {above}/{total}개 위',
  rsi: 'RSI {value}',
}
