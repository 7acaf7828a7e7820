/**
 * Korean labels for asking the AI; the subject comes first, and `any` has just the action.
 */
export default {
  any: 'AI에 묻기',
  stock: '이 종목을 AI에 묻기',
  divergence: '이 다이버전스를 AI에 묻기',
  alert: '이 시세 알림을 AI에 묻기',
  news: '이 뉴스를 AI에 묻기',
  research: '이 데이터를 AI에 묻기',
  trade: '이 거래를 AI에 묻기',
  holdings: '보유 종목을 AI에 묻기',
  market: '이 시장을 AI에 묻기',
  sectors: '이 섹터를 AI에 묻기',
  dragon: '이 목록을 AI에 묻기',
}
