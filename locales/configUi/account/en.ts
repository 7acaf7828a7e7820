/**
 * Words the sign-in and account panels in English, with separate close labels so that a screen
 * reader can tell the two apart.
 */
export default {
  authTitle: 'Sign in or sign up',
  authDesc: 'Sign in to see live markets and keep your own workspace.',
  centerTitle: 'Account',
  centerDesc: 'View your account or sign out.',
  closeAuthAria: 'Close sign-in',
  closeCenterAria: 'Close account',
  signOut: 'Sign out',
}
