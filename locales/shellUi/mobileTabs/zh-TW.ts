/**
 * Traditional Chinese tab names, kept to two characters except for the Latin AI.
 */
export default {
  watchlist: '自選',
  chart: '圖表',
  ai: 'AI',
  me: '我的',
}
