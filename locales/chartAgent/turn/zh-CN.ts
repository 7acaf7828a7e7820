/**
 * Simplified Chinese texts for one question and answer, with two range patterns.
 */
export default {
  selectionRange: '{from} 至 {to}',
  copyAnswer: '复制回答',
  copyQuestion: '复制问题',
  unavailable: '这个回答无法显示。',
  selectionRangeDates: '{from} 至 {to}',
  manageAlerts: '查看预警',
}
