export default {
  symbolCatalog: {
    autoSwitched: '{name} 已停止交易，已切換到其他標的',
  },
  lifecycle: {
    chartTitle: '{symbol} · 圖表',
    chartTitleWithName: '{name} {symbol} · 圖表',
  },
}
