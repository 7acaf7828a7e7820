/**
 * Traditional Chinese intraday view texts; count 5 gives "5日" for the days shown.
 */
export default {
  title: '分時',
  dayCount: '顯示天數',
  days: '{count}日',
  needsSignIn: '登入後查看分時圖',
  needsSignInHint: '分鐘行情和集合競價需要登入帳號。',
  signIn: '登入',
  noMinutes: '尚無分時資料',
  unavailable: '{name} 不支援分時圖',
  noReplay: '分時圖不支援回放',
}
