export default {
  averages: '이동평균선 {total}개 중 {above}개 위',
  rsi: 'RSI {value}',
}
