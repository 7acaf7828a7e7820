export default {
  loginToView: '登入後查看',
}
