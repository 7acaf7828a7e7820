export default {
  averages: '高于 {total} 条均线中的 {above} 条',
  rsi: 'RSI {value}',
}
