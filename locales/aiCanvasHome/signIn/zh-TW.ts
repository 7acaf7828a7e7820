/**
 * Traditional Chinese sign-in prompt, explaining that canvases and results are kept per account.
 */
export default {
  title: '登入後使用畫布',
  hint: '畫布和執行結果儲存在你的帳號裡。',
}
