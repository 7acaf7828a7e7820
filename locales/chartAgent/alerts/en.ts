/**
 * English texts for one instrument's alerts; pausing and resuming each have a separate confirming
 * label.
 */
export default {
  listAria: 'Alerts of this instrument',
  ruleCount: 'Alerts on {symbol}: {count}',
  empty: 'There are none.',
  pause: 'Pause',
  resume: 'Resume',
  confirmPause: 'Pause it',
  confirmResume: 'Resume it',
  manageElsewhere: 'Change it in the alerts panel',
}
