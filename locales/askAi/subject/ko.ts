/**
 * Korean sentences that state a question's subject. `alert` is in double quotes because its text
 * puts single quotes around {alert}.
 */
export default {
  alert: "{symbol}: {time} 시세 알림 '{alert}'({condition}) 발생, 당시 값 {reading}",
  news: '{time} 뉴스',
  newsOf: '{symbol} {time} 뉴스',
  financials: '{symbol}의 {periods} 재무',
  valuation: '{symbol}의 가치 평가: {metrics}',
  ratings: '{symbol}의 애널리스트 평가: {summary}',
  events: '{symbol}의 이벤트',
  trade: '{symbol} 거래. 매수: {buy}. 매도: {sell}',
  holdings: '{date} 보유 종목: {holdings}',
}
