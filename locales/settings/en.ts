/**
 * English heading, note and sign-in prompt for the settings.
 */
export default {
  title: 'Settings',
  description: 'Changes apply at once.',
  signInFirst: 'Sign in to change settings',
}
