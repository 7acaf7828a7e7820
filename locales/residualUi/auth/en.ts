/**
 * Explains sign-in, session renewal and forced sign-out problems in English. The flat messages
 * cover unreadable or incomplete responses, sign-in links and renewals that fail because the
 * stored sign-in is gone or cannot be saved. Two groups then give reasons for a lost session:
 * sessionExpired holds single sentences, while forceLogout holds a title and a message for each
 * reason. Some reasons, such as passwordReset and otherLogin, occur in both groups, so a change of
 * wording in one should be checked against the other. The default entry names no cause and just
 * asks the user to sign in again.
 */
export default {
  responseInvalid: 'The sign-in response could not be read. Try again later.',
  dataIncomplete: 'The sign-in response was incomplete. Try again later.',
  wechatUnavailable: 'WeChat sign-in is not available right now. Try again later.',
  ssoInvalid: 'The sign-in link is not valid',
  ssoNoToken: 'The sign-in link could not be created',
  refreshCredentialMissing: 'This device no longer holds your sign-in. Please sign in again.',
  refreshResponseMode: 'The server renewed the session in an unexpected form',
  refreshResponseIncomplete: 'The server did not fully renew the session',
  refreshStorageUnavailable: 'Your sign-in could not be saved to secure storage. Please sign in again.',
  sessionExpired: {
    expired: 'Your session has expired. Please sign in again.',
    revoked: 'Your session has ended. Please sign in again.',
    passwordReset: 'Your password was changed. Please sign in with the new one.',
    otherLogin: 'Your account signed in on another device. Please sign in again.',
  },
  registerWithCode: 'Sign up with a code sent to your email or phone',
  forceLogout: {
    passwordReset: {
      title: 'Password reset',
      message: 'Your password has just been reset, and all devices were signed out. Sign in with the new password.',
    },
    passwordChange: {
      title: 'Password changed',
      message: 'Your password has just been changed, and all devices were signed out. Sign in with the new password.',
    },
    otherLogin: {
      title: 'Signed in on another device',
      message: 'Your account was signed in on another device, so this one has been signed out.',
    },
    accountSuspended: {
      title: 'Account suspended',
      message: 'This account has been suspended. Contact support if you have questions.',
    },
    sessionRevoked: { title: 'Session ended', message: 'Your session was ended. Sign in again.' },
    default: { title: 'Session ended', message: 'Sign in again.' },
  },
}
