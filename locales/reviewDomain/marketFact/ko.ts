export default {
  sentiment: '심리 {score} · {label}',
  breadth: '상승 {up} · 하락 {down}',
  limit: '상한가 {up} · 하한가 {down}',
  north: '북향자금 {amount}',
  capital: '주력자금 {flow}',
}
