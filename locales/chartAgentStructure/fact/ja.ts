/**
 * Japanese indicator facts; averages shows how many moving averages lie below.
 */
export default {
  averages: '移動平均{above}/{total}本より上',
  rsi: 'RSI {value}',
}
