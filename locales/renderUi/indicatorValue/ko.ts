/**
 * Names indicator readings in Korean; 하락 marks top divergence, 상승 marks bottom.
 */
export default {
  histogram: '히스토',
  topDivergence: '하락 다이버전스',
  bottomDivergence: '상승 다이버전스',
  trendStrength: '추세 강도',
  probability: '확률',
}
