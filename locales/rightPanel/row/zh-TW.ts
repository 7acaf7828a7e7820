export default {
  staleQuote: '延遲',
  pollingFallbackTooltip: '此價格為定時更新',
}
