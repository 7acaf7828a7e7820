/**
 * Names indicator readings in Simplified Chinese, shortening the histogram to 柱.
 */
export default {
  histogram: '柱',
  topDivergence: '顶背离',
  bottomDivergence: '底背离',
  trendStrength: '趋势强度',
  probability: '概率',
}
