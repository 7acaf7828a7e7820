/**
 * Words the sign-in and account panels in Traditional Chinese, with a distinct close label for
 * each.
 */
export default {
  authTitle: '登入或註冊',
  authDesc: '登入後可查看即時行情，並擁有自己的工作區。',
  centerTitle: '帳號中心',
  centerDesc: '查看帳號資訊或登出。',
  closeAuthAria: '關閉登入視窗',
  closeCenterAria: '關閉帳號中心',
  signOut: '登出',
}
