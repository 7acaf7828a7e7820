/**
 * Traditional Chinese texts for one question and answer, with two range patterns.
 */
export default {
  selectionRange: '{from} 至 {to}',
  copyAnswer: '複製回答',
  copyQuestion: '複製問題',
  unavailable: '這個回答無法顯示。',
  selectionRangeDates: '{from} 至 {to}',
  manageAlerts: '查看警示',
}
