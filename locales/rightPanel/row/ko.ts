export default {
  staleQuote: '지연',
  pollingFallbackTooltip: '이 가격은 주기적으로 갱신됩니다',
}
