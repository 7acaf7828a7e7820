/**
 * Names indicator readings in English; a top divergence is worded as bearish.
 */
export default {
  histogram: 'Hist',
  topDivergence: 'Bearish divergence',
  bottomDivergence: 'Bullish divergence',
  trendStrength: 'Trend strength',
  probability: 'Probability',
}
