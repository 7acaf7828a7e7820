/**
 * Simplified Chinese texts for the separate chart window; the opened hint and its detail are two
 * strings, headline and explanation.
 */
export default {
  barAria: '图表窗口',
  slot: '{index} / {limit}',
  showWatchlist: '显示自选股',
  hideWatchlist: '隐藏自选股',
  watchlistAria: '自选股',
  pin: '置顶窗口',
  unpin: '取消置顶',
  dock: '收回',
  dockTooltip: '回到主窗口',
  signInElsewhere: '请在主窗口登录',
  openedHint: '图表已在独立窗口中打开',
  openedHintDetail: '关闭该窗口后，其中的绘图会出现在主窗口。下次启动时会恢复打开的窗口。',
}
