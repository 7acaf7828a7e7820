/**
 * Gives the English sign-in prompts, errors and consent text. The consent sentence is cut into
 * fragments that run termsRead, a document name, termsAnd, riskDisclaimer, termsDisclaimer; their
 * outer spaces keep the words apart.
 */
export default {
  enterPassword: 'Enter your password',
  loginFailed: 'Could not sign in',
  loginFailedNetwork: 'Could not sign in. Check the network and try again.',
  securityCheck: 'Security check',
  generating: 'Preparing the check…',
  captchaRetry: 'Load the security check again',
  termsRead: 'I have read and agree to the ',
  termsAnd: ' and ',
  riskDisclaimer: 'risk disclaimer',
  termsDisclaimer: '. Nothing here is investment advice.',
}
