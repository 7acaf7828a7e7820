/**
 * Simplified Chinese messages for a pattern search that cannot run or failed.
 */
export default {
  noDetector: '这一课没有可以找的形态',
  unsupportedTimeframe: '{timeframe} 周期没有 K 线，换个周期再找。',
  noCandles: '图表还没有 K 线',
  failed: '查找失败，请重试。',
}
