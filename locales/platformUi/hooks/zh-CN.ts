export default {
  symbolCatalog: {
    autoSwitched: '{name} 已停止交易，已切换到其他标的',
  },
  lifecycle: {
    chartTitle: '{symbol} · 图表',
    chartTitleWithName: '{name} {symbol} · 图表',
  },
}
