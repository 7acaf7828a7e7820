/**
 * Traditional Chinese texts that ask for a sign-in, and the empty list's title.
 */
export default {
  loginTitle: '訓練紀錄儲存在帳號中',
  loginHint: '登入後即可參加每日擂台並儲存成績。',
  loginAction: '登入',
  emptyTitle: '還沒有題目',
}
