/**
 * One-line market facts in Traditional Chinese; breadth packs rises and falls into one pair, as
 * "3000/1800".
 */
export default {
  sentiment: '情緒分 {score} · {label}',
  sentimentHint: '複盤工作台依漲跌家數、漲跌停、北向與主力資金、炸板、封單和連板高度綜合計算，滿分 100。',
  breadth: '漲跌 {up}/{down}',
  limit: '漲停 {up} · 跌停 {down}',
  north: '北向 {amount}',
  capital: '主力{flow}',
}
