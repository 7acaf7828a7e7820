export default {
  symbolCatalog: {
    autoSwitched: '{name}は取引を終了したため、別の銘柄に切り替えました',
  },
  lifecycle: {
    chartTitle: '{symbol} · チャート',
    chartTitleWithName: '{name} {symbol} · チャート',
  },
}
