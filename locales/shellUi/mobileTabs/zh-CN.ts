/**
 * Simplified Chinese tab names; 自选 drops the last character of 自选股 for width.
 */
export default {
  watchlist: '自选',
  chart: '图表',
  ai: 'AI',
  me: '我的',
}
