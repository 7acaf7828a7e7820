/**
 * Simplified Chinese labels for the account at one bar, orders included.
 */
export default {
  aria: '本根 K 线的账户',
  position: '持仓',
  pending: '等待成交',
  flat: '空仓',
  avgCost: '成本',
  nextOpen: '下一开盘',
  orderAdd: '加仓',
  orderReduce: '减仓',
  roundPnl: '本回合',
  realized: '已实现',
  questionReturn: '本题',
}
