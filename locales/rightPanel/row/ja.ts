export default {
  staleQuote: '遅延',
  pollingFallbackTooltip: 'この価格は定期的に更新されます',
}
