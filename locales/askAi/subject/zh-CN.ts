export default {
  alert: '{symbol}：{time} 触发预警「{alert}」，{condition}，当时 {reading}',
  news: '{time} 的新闻',
  newsOf: '{symbol} {time} 的新闻',
}
