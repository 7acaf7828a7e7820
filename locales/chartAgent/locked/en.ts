/**
 * English locked-view texts: one set for sign-in, one for unavailability.
 */
export default {
  loginTitle: 'Ask about the chart',
  loginBody: 'Sign in to ask questions.',
  login: 'Sign in',
  notOpenTitle: 'The Agent is not available',
  notOpenBody: 'The service has switched it off for now.',
}
