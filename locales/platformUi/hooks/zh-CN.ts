/**
 * Words the instrument switch notice, chart titles and sign-out dialog in Simplified Chinese. The
 * dialog says the workspace returns after sign-in.
 */
export default {
  symbolCatalog: {
    autoSwitched: '{name} 已停止交易，已切换到其他标的',
  },
  lifecycle: {
    chartTitle: '{symbol} · 图表',
    chartTitleWithName: '{name} {symbol} · 图表',
  },
  guardedExit: {
    logoutConfirmTitle: '退出登录？',
    logoutConfirmMessage: '本机将停止实时行情与同步。',
    logoutConfirmDetail: '再次登录后，你的工作区会恢复。',
    logoutConfirmOk: '退出登录',
    logoutConfirmCancel: '取消',
  },
}
