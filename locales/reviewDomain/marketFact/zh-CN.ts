/**
 * One-line market facts in Simplified Chinese; breadth packs rises and falls into one pair, as
 * "3000/1800".
 */
export default {
  sentiment: '情绪分 {score} · {label}',
  sentimentHint: '复盘工作台按涨跌家数、涨跌停、北向与主力资金、炸板、封单和连板高度综合计算，满分 100',
  breadth: '涨跌 {up}/{down}',
  limit: '涨停 {up} · 跌停 {down}',
  north: '北向 {amount}',
  capital: '主力{flow}',
}
