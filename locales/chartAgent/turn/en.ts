export default {
  selectionRange: '{from} to {to}',
  copyAnswer: 'Copy answer',
  unavailable: 'This answer could not be shown.',
  followUps: 'Go on with',
  selectionRangeDates: '{from} to {to}',
  manageAlerts: 'Show alerts',
}
