export default {
  sentiment: '情绪分 {score} · {label}',
  breadth: '涨跌 {up}/{down}',
  limit: '涨停 {up} · 跌停 {down}',
  north: '北向 {amount}',
  capital: '主力{flow}',
}
