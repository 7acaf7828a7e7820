export default {
  averages: '高於 {total} 條均線中的 {above} 條',
  rsi: 'RSI {value}',
}
