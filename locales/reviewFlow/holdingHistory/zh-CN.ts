/**
 * Simplified Chinese texts for holdings on a past day, rebuilt from current trade records;
 * afterSale leaves out quantity and cost.
 */
export default {
  title: '{date} 的持仓',
  help: '根据你当前的交易记录还原。',
  noRecords: '当日没有持仓记录',
  unknownBasis: '当日数据未知',
  quantityCost: '{quantity} 股，成本 {cost}',
  soldOut: '已清仓',
  beforeBasis: '这只持仓的记录从更晚的日期开始。',
  conflict: '截至当日有一笔记录不成立，请检查交易。',
  atTheTime: '持有 {quantity}，成本 {cost} · 已实现盈亏 {realized} · 分红 {dividends}',
  afterSale: '已实现盈亏 {realized} · 分红 {dividends}',
}
