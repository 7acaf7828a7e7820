export default {
  sentiment: '情緒分 {score} · {label}',
  breadth: '漲跌 {up}/{down}',
  limit: '漲停 {up} · 跌停 {down}',
  north: '北向 {amount}',
  capital: '主力{flow}',
}
