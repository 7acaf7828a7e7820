/**
 * English account texts for both states: sign-in strings for guests, menu strings for users.
 * defaultName is a generic name.
 */
export default {
  login: 'Sign in',
  loginTooltip: 'Sign in for simulated prices and sync',
  loginAria: 'Sign in',
  menuAria: 'Account menu',
  avatarAlt: 'Profile picture',
  defaultName: 'User',
  manageAccount: 'Manage account',
  logout: 'Sign out',
}
