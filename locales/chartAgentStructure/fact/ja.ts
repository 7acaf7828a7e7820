export default {
  averages: '移動平均線{total}本中{above}本より上',
  rsi: 'RSI {value}',
}
