/**
 * Wording for a phone's personal page: sign-in state, settings and education.
 */
export default {
  notLoggedIn: 'Not signed in',
  tapToLogin: 'Tap to sign in',
  appearanceTheme: 'Appearance',
  language: 'Language',
  chartSettings: 'Chart settings',
  addToHome: 'Add to home screen',
  education: 'Education',
}
