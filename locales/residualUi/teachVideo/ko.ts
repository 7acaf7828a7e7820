/**
 * Korean title for the strategy backtest lesson, worded as a noun phrase.
 */
export default {
  strategyBacktest: '전략 백테스트',
}
