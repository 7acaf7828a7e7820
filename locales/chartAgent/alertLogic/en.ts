/**
 * English messages for alert edits blocked by sign-in, outdated, or of unknown outcome.
 */
export default {
  loginToManage: 'Sign in to change alerts',
  changed: 'This alert has changed meanwhile. Look at it again.',
  unconfirmed: 'It is not clear whether the alert was changed. Look at the list again.',
}
