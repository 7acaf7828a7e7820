export default {
  averages: 'Above {above} of {total} averages',
  rsi: 'RSI {value}',
}
