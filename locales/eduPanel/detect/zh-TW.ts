/**
 * Traditional Chinese messages for a pattern search that cannot run or failed.
 */
export default {
  noDetector: '這一課沒有可以找的型態',
  unsupportedTimeframe: '{timeframe} 週期沒有 K 棒，換個週期再找。',
  noCandles: '圖表還沒有 K 棒',
  failed: '搜尋失敗，請重試。',
}
