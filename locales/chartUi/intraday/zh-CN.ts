/**
 * Simplified Chinese intraday view texts; count 5 gives "5日" for the days shown.
 */
export default {
  title: '分时',
  dayCount: '显示天数',
  days: '{count}日',
  needsSignIn: '登录后查看分时图',
  needsSignInHint: '分钟行情和集合竞价需要登录账号。',
  signIn: '登录',
  noMinutes: '暂无分时数据',
  unavailable: '{name} 不支持分时图',
  noReplay: '分时图不支持回放',
}
