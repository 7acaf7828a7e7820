export default {
  gradeHigh: '높음',
  gradeMid: '보통',
  gradeLow: '낮음',
}
