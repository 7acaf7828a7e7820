/**
 * English intraday view texts, including the sign-in prompt and separate messages for no data yet
 * and an unsupported instrument.
 */
export default {
  title: 'Intraday',
  dayCount: 'Days shown',
  days: '{count}D',
  needsSignIn: 'Sign in to see the intraday view',
  needsSignInHint: 'Minute prices and the opening auction need an account.',
  signIn: 'Sign in',
  noMinutes: 'No minute prices yet',
  unavailable: '{name} has no intraday view',
  noReplay: 'Replay is not available in the intraday view',
}
