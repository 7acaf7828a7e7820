/**
 * Simplified Chinese title for the backtest lesson; it presents backtesting as a feature.
 */
export default {
  strategyBacktest: '策略回测功能',
}
