export default {
  gradeHigh: 'High',
  gradeMid: 'Medium',
  gradeLow: 'Low',
}
