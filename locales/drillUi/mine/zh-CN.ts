/**
 * Simplified Chinese texts that ask for a sign-in, and the empty list's title.
 */
export default {
  loginTitle: '训练记录保存在账号中',
  loginHint: '登录后即可参加每日擂台并保存成绩。',
  loginAction: '登录',
  emptyTitle: '还没有题目',
}
