/**
 * Simplified Chinese locked-view texts for sign-in and for a switched-off Agent.
 */
export default {
  loginTitle: '询问这张图表',
  loginBody: '登录后可以提问。',
  login: '登录',
  notOpenTitle: 'Agent 暂未开放',
  notOpenBody: '服务目前没有开启它。',
}
