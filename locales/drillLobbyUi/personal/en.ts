/**
 * Introduces solo practice in English; guestNote states two limits when signed out: daily bars and
 * storage on this device.
 */
export default {
  title: 'Train on hidden history',
  rule: 'A past stretch of the simulated market, without name or date. Trade it bar by bar.',
  guestNote: 'Signed out, questions have daily bars and stay on this device.',
  modeCurrent: 'Use this chart',
  modeCurrentHint: 'Choose a bar of this chart and trade from there',
}
