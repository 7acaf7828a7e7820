export default {
  loginToView: 'ログインすると表示されます',
}
