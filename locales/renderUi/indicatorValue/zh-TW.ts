/**
 * Names indicator readings in Traditional Chinese, using 機率 for probability.
 */
export default {
  histogram: '柱',
  topDivergence: '頂背離',
  bottomDivergence: '底背離',
  trendStrength: '趨勢強度',
  probability: '機率',
}
