/**
 * Japanese messages for a pattern search that cannot run or failed.
 */
export default {
  noDetector: 'このレッスンには探す形がありません',
  unsupportedTimeframe: '{timeframe}にはローソク足がありません。別の足を選んでください。',
  noCandles: 'チャートにまだ足がありません',
  failed: '検索に失敗しました。再試行してください。',
}
