/**
 * Simplified Chinese account texts; loginAria repeats the visible label so both agree.
 */
export default {
  login: '登录',
  loginTooltip: '登录后可查看模拟行情并同步',
  loginAria: '登录',
  menuAria: '账号菜单',
  avatarAlt: '头像',
  defaultName: '用户',
  manageAccount: '管理账号',
  logout: '退出登录',
}
