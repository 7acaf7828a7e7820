/**
 * States the backtest's market assumptions in Simplified Chinese, with {tick} as the smallest
 * price step.
 */
export default {
  matchingSemantics: '市价单默认在下一根 K 线开盘时成交。',
  noMarketLimits: '回测不模拟 T+1、涨跌停和做空限制。',
  tickSize: '最小变动价位为 {tick}。',
  noContractMultiplier: '合约乘数未知，盈亏按每点 1 计算。',
  noMinuteData: '该标的没有分钟数据。',
}
