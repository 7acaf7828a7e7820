/**
 * Supplies the English texts for failed market data reads, where session failures ask for a new
 * sign-in and channel failures for a restart or retry.
 */
export default {
  instrumentIdMissing: 'This instrument could not be identified',
  sessionExpired: 'Your session has expired. Please sign in again.',
  credentialInvalid: 'The market data service did not accept your session. Please sign in again.',
  forbidden: 'Your account has no access to this market data',
  ipcChannelUnavailable: 'This window cannot read market data. Restart the program.',
  ipcChannelFailed: 'The market data could not be read. Try again.',
}
