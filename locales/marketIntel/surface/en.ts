export default {
  loginToView: 'Sign in to see this',
}
