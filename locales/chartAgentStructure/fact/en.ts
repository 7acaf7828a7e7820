/**
 * English indicator facts; 3 of 5 gives "Above 3/5 MAs".
 */
export default {
  averages: 'Above {above}/{total} MAs',
  rsi: 'RSI {value}',
}
