/**
 * English title for the strategy backtest lesson, worded as a task to do.
 */
export default {
  strategyBacktest: 'Backtest a strategy',
}
