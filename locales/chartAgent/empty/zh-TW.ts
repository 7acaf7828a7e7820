/**
 * Traditional Chinese empty-view texts, with a sign-in hint and action label.
 */
export default {
  title: '詢問這張圖表',
  description: '回答依據你看到的圖表，每個數字都有來源。',
  signIn: '登入後可以提問。',
  signInAction: '登入',
}
