/**
 * Holds the English messages for password checks, sign-in state and sign-in links. The password
 * limits are written into the text, so 8 and 128 must be edited here whenever the enforced range
 * changes: by this wording 8 characters pass and 7 do not. Two separate details cover secure
 * storage, one for a failed save and one for a failed read or removal. The handoff group forms one
 * confirmation dialog plus its expiry message.
 */
export default {
  passwordMinLength: 'The password needs at least 8 characters',
  passwordMaxLength: 'The password can have at most 128 characters',
  passwordWhitespace: 'The password cannot contain spaces',
  passwordNeedsLetter: 'The password needs a letter from A to Z',
  passwordNeedsDigit: 'The password needs a digit',
  loginRequired: 'Sign in first',
  nicknameRequired: 'Enter a nickname',
  superseded: 'Canceled, because the signed-in account changed',
  actionFailed: 'That did not work. Please try again.',
  acknowledged: 'Got it',
  sessionExpiredTitle: 'Session expired',
  sessionExpiredMessage: 'You have been signed out. Sign in again to return to your workspace.',
  tokenPersistWarningTitle: 'Secure storage is not available',
  tokenPersistStoreSetDetail:
    'Your sign-in could not be saved on this device. You may have to sign in again after a restart.',
  tokenPersistDeleteDetail:
    'The sign-in saved on this device could not be read or removed. Restart the app and check whether you are signed in.',
  handoff: {
    title: 'Sign in with this link?',
    message:
      'The link signs you in to the account that created it. Your workspace on this device may be synced to that account.',
    detail: 'Continue only if the link is your own.',
    confirm: 'Sign in',
    expired: 'The sign-in link has expired or was already used',
  },
}
