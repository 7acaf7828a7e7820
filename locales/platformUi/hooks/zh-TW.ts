/**
 * Words the instrument switch notice, chart titles and sign-out dialog in Traditional Chinese,
 * using 登出 for signing out.
 */
export default {
  symbolCatalog: {
    autoSwitched: '{name} 已停止交易，已切換到其他標的',
  },
  lifecycle: {
    chartTitle: '{symbol} · 圖表',
    chartTitleWithName: '{name} {symbol} · 圖表',
  },
  guardedExit: {
    logoutConfirmTitle: '要登出嗎？',
    logoutConfirmMessage: '本機將停止即時行情與同步。',
    logoutConfirmDetail: '再次登入後，你的工作區會恢復。',
    logoutConfirmOk: '登出',
    logoutConfirmCancel: '取消',
  },
}
