/**
 * Traditional Chinese texts for the separate chart window; dock is the short label, and
 * dockTooltip says where the chart goes.
 */
export default {
  barAria: '圖表視窗',
  slot: '{index} / {limit}',
  showWatchlist: '顯示自選股',
  hideWatchlist: '隱藏自選股',
  watchlistAria: '自選股',
  pin: '視窗置頂',
  unpin: '取消置頂',
  dock: '收回',
  dockTooltip: '回到主視窗',
  signInElsewhere: '請在主視窗登入',
  openedHint: '圖表已在獨立視窗中開啟',
  openedHintDetail: '關閉該視窗後，其中的繪圖會出現在主視窗。下次啟動時會還原開啟的視窗。',
}
