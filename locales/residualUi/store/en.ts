export default {
  logoutCredentialFailed: 'Your sign-in could not be removed from this device. Try again or restart the app.',
}
