/**
 * Traditional Chinese labels for the account at one bar, orders included.
 */
export default {
  aria: '本根 K 棒的帳戶',
  position: '部位',
  pending: '等待成交',
  flat: '空手',
  avgCost: '成本',
  nextOpen: '下一開盤',
  orderAdd: '加碼',
  orderReduce: '減碼',
  roundPnl: '本回合',
  realized: '已實現',
  questionReturn: '本題',
}
