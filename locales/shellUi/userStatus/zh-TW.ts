/**
 * Traditional Chinese account texts, with 帳號 as the word for account throughout.
 */
export default {
  login: '登入',
  loginTooltip: '登入後可查看模擬行情並同步',
  loginAria: '登入',
  menuAria: '帳號選單',
  avatarAlt: '大頭貼',
  defaultName: '使用者',
  manageAccount: '管理帳號',
  logout: '登出',
}
