/**
 * English texts for linking WeChat and for the form that links a phone number. `{seconds}` is a
 * placeholder for the remaining wait and has the same name in every language.
 */
export default {
  link: {
    failed: 'WeChat could not be linked. Please try again.',
  },
  bindPhone: {
    title: 'Link a phone number',
    description: 'You can then sign in with this number. The code appears in the terminal that runs the service.',
    close: 'Close',
    phoneLabel: 'Phone number',
    codeLabel: 'Verification code',
    invalidPhone: 'Enter a mainland mobile number, or one with its country code',
    failed: 'The number could not be linked',
    resendIn: 'Resend in {seconds} s',
    sendCode: 'Send code',
    submit: 'Link',
    phoneTaken: 'This number belongs to another account',
  },
}
