/**
 * Korean preset question, and date texts for forming and closed bars.
 */
export default {
  presetQuestion: '이 차트의 구조 분석',
  asOfForming: '{date}, 진행 중',
  asOfClose: '{date} 종가',
}
