/**
 * Japanese tab names; the watchlist is shortened to ウォッチ to fit a narrow tab.
 */
export default {
  watchlist: 'ウォッチ',
  chart: 'チャート',
  ai: 'AI',
  me: 'マイページ',
}
