export default {
  symbolCatalog: {
    autoSwitched: '{name} 종목의 거래가 종료되어 다른 종목으로 전환했습니다',
  },
  lifecycle: {
    chartTitle: '{symbol} · 차트',
    chartTitleWithName: '{name} {symbol} · 차트',
  },
}
