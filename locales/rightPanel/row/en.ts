export default {
  staleQuote: 'Delayed',
  pollingFallbackTooltip: 'This price is updated at intervals',
}
