/**
 * English texts for following a WeChat official account by QR code. Following doesn't turn alerts
 * on by itself: the followed text says WeChat can then be enabled for an alert.
 */
export default {
  trigger: 'WeChat official account',
  tooltip: 'Follow it to receive alerts in WeChat',
  description: 'Scan the code with WeChat and follow the account. Your alerts then arrive there.',
  followed: 'You follow the account. WeChat can now be switched on for an alert.',
  qrAlt: 'QR code to follow the official account',
  openLink: 'Open in a new window',
  failed: 'Failed to load the QR code',
}
