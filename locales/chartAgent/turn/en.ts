/**
 * English texts for one question and answer; both range keys share one pattern.
 */
export default {
  selectionRange: '{from} to {to}',
  copyAnswer: 'Copy answer',
  copyQuestion: 'Copy question',
  unavailable: 'This answer could not be shown.',
  selectionRangeDates: '{from} to {to}',
  manageAlerts: 'Show alerts',
}
