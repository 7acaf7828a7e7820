export default {
  staleQuote: '延迟',
  pollingFallbackTooltip: '该价格为定时刷新',
}
