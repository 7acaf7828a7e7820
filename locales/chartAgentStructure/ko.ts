export default {
  presetQuestion: '이 차트의 구조 분석',
}
