export default {
  alert: "{symbol}: {time} 시세 알림 '{alert}'({condition}) 발생, 당시 값 {reading}",
  news: '{time} 뉴스',
  newsOf: '{symbol} {time} 뉴스',
}
