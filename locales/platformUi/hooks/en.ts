export default {
  symbolCatalog: {
    autoSwitched: '{name} is no longer listed. Another instrument has been opened.',
  },
  lifecycle: {
    chartTitle: '{symbol} · Chart',
    chartTitleWithName: '{name} {symbol} · Chart',
  },
}
