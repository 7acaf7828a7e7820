/**
 * One-line market facts in Korean; a space parts label and value, and sentimentHint gives the full
 * score as 100.
 */
export default {
  sentiment: '심리 {score} · {label}',
  sentimentHint:
    '등락 종목 수, 상한가·하한가, 북향·주력자금, 상한가 풀림, 매수잔량, 연속 일수로 계산합니다. 만점은 100입니다.',
  breadth: '상승 {up} · 하락 {down}',
  limit: '상한가 {up} · 하한가 {down}',
  north: '북향자금 {amount}',
  capital: '주력자금 {flow}',
}
