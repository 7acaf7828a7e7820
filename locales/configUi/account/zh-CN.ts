/**
 * Words the sign-in and account panels in Simplified Chinese, with a distinct close label for
 * each.
 */
export default {
  authTitle: '登录或注册',
  authDesc: '登录后可查看实时行情，并拥有自己的工作区。',
  centerTitle: '账号中心',
  centerDesc: '查看账号信息或退出登录。',
  closeAuthAria: '关闭登录窗口',
  closeCenterAria: '关闭账号中心',
  signOut: '退出登录',
}
