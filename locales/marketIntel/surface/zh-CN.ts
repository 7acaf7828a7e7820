export default {
  loginToView: '登录后查看',
}
