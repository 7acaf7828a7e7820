/**
 * Japanese title for the strategy backtest lesson, worded as a noun phrase.
 */
export default {
  strategyBacktest: 'ストラテジーのバックテスト',
}
