/**
 * States the backtest's market assumptions in Traditional Chinese, with {tick} as the smallest
 * price step.
 */
export default {
  matchingSemantics: '市價單預設在下一根 K 棒開盤時成交。',
  noMarketLimits: '回測不模擬 T+1、漲跌停與放空限制。',
  tickSize: '最小跳動單位為 {tick}。',
  noContractMultiplier: '合約乘數未知，損益以每點 1 計算。',
  noMinuteData: '此標的沒有分鐘資料。',
}
