/**
 * Traditional Chinese texts for holdings on a past day, rebuilt from current trade records;
 * afterSale leaves out quantity and cost.
 */
export default {
  title: '{date} 的持股',
  help: '根據你目前的交易紀錄還原。',
  noRecords: '當日沒有持股紀錄',
  unknownBasis: '當日資料未知',
  quantityCost: '{quantity} 股，成本 {cost}',
  soldOut: '已出清',
  beforeBasis: '這檔持股的紀錄從更晚的日期開始。',
  conflict: '截至當日有一筆紀錄不成立，請檢查交易。',
  atTheTime: '持有 {quantity}，成本 {cost} · 已實現損益 {realized} · 股利 {dividends}',
  afterSale: '已實現損益 {realized} · 股利 {dividends}',
}
