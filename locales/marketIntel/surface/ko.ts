export default {
  loginToView: '로그인하면 볼 수 있습니다',
}
