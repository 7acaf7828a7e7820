/**
 * English requests to rerun a test first, lower-case and without a full stop.
 */
export default {
  rerunBacktest: 'run the backtest again first',
  rerunOptimization: 'run the optimization again first',
  rerunWalkForward: 'run the validation again first',
}
