/**
 * Simplified Chinese empty-view texts, promising a source for each number.
 */
export default {
  title: '询问这张图表',
  description: '回答依据你看到的图表，每个数字都有来源。',
  signIn: '登录后可以提问。',
  signInAction: '登录',
}
