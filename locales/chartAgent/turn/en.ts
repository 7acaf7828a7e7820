export default {
  selectionRange: '{from} to {to}',
  copyAnswer: 'Copy answer',
  unavailable: 'This answer could not be shown.',
  selectionRangeDates: '{from} to {to}',
  manageAlerts: 'Show alerts',
}
