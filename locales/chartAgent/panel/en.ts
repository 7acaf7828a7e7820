export default {
  recoveryView: 'Look for the answer',
  recoveryStop: 'Stop waiting',
  recoveryStopTitle: 'The question returns to the text field.',
  dismiss: 'Dismiss',
}
