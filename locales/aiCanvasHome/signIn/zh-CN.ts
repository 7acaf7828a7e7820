/**
 * Simplified Chinese sign-in prompt, explaining that canvases and results are kept per account.
 */
export default {
  title: '登录后使用画布',
  hint: '画布和运行结果保存在你的账号里。',
}
