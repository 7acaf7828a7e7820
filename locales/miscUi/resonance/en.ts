/**
 * Wording that sums up indicator votes across timeframes. With 4 of 5 bullish, the bullish entry
 * reads "Mostly bullish · 4/5"; mixed gives both counts but no total.
 */
export default {
  title: 'Other timeframes',
  refresh: 'Refresh',
  scanning: 'Scanning…',
  noData: 'No vote',
  bullishStrong: 'All bullish · {bullish}/{total}',
  bullish: 'Mostly bullish · {bullish}/{total}',
  bearishStrong: 'All bearish · {bearish}/{total}',
  bearish: 'Mostly bearish · {bearish}/{total}',
  mixed: 'Mixed · {bullish} bullish, {bearish} bearish',
  aria: 'Votes by timeframe: {summary}',
  defaultsHint: 'These lights use the default indicators and threshold.',
}
