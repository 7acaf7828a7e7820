/**
 * Korean ready-made questions for the AI; `sinceAlert` asks about the trend since, `newsPrice`
 * about the price.
 */
export default {
  today: '오늘 흐름은 어때요?',
  levels: '주요 가격대는 어디인가요?',
  volume: '거래량 변화는 어때요?',
  sinceAlert: '이후 흐름은 어때요?',
  newsMeaning: '무슨 내용인가요?',
  newsPrice: '이후 가격은 어떻게 움직였나요?',
  researchMeaning: '무엇을 말해 주나요?',
  tradeTiming: '거래 시점의 차트는 어떤 상태였나요?',
  holdingsToday: '오늘 움직인 이유는 무엇인가요?',
  standsOut: '눈에 띄는 움직임은 무엇인가요?',
}
