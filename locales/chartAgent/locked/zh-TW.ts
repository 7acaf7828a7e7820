/**
 * Traditional Chinese locked-view texts for sign-in and for a switched-off Agent.
 */
export default {
  loginTitle: '詢問這張圖表',
  loginBody: '登入後可以提問。',
  login: '登入',
  notOpenTitle: 'Agent 尚未開放',
  notOpenBody: '服務目前沒有開啟它。',
}
