export default {
  alert: '{symbol}：{time} 觸發警示「{alert}」，{condition}，當時 {reading}',
  news: '{time} 的新聞',
  newsOf: '{symbol} {time} 的新聞',
}
