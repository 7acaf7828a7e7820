/**
 * Explains in Simplified Chinese why no trades resulted, with or without entry orders.
 */
export default {
  noFillDetail: '脚本发出了开仓指令，但没有形成交易。',
  noEntry: '脚本在该区间内没有发出开仓信号。',
}
