export default {
  symbolCatalog: {
    autoSwitched: '{name} 已停止交易，已切换到其他标的',
  },
}
