export default {
  alert: '{symbol}：{time}にアラート「{alert}」（{condition}）が発動、値は{reading}',
  news: '{time}のニュース',
  newsOf: '{symbol} {time}のニュース',
}
