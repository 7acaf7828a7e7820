/**
 * Korean notice that an analysis needs results on the chart before questions.
 */
export default {
  resultsUnavailable: '질문할 분석의 결과가 이 차트에 아직 없습니다. 먼저 차트에서 여세요.',
}
