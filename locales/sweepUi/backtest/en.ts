/**
 * English market names and backtest adjustment notes. With Futures, 1m and 5m, timeframeAdjusted
 * reads "Futures: 1m is not available, so 5m was used."
 */
export default {
  marketAShare: 'A-shares',
  marketHk: 'HK stocks',
  marketUsStock: 'US stocks',
  marketFutures: 'Futures',
  marketForex: 'Forex',
  marketCrypto: 'Crypto',
  marketCommodity: 'Commodities',
  marketUnknown: 'Other market',
  timeframeAdjusted: '{market}: {from} is not available, so {to} was used.',
  shortOnlyAdjustment: 'Short only: long signals open no position.',
}
