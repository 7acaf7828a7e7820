/**
 * English messages for a pattern search that cannot run or failed; `{timeframe}` names the chart's
 * timeframe.
 */
export default {
  noDetector: 'This lesson has no pattern to look for',
  unsupportedTimeframe: 'The timeframe {timeframe} has no candles. Choose another one.',
  noCandles: 'The chart has no bars yet',
  failed: 'The search failed. Please try again.',
}
