/**
 * Traditional Chinese requests to rerun a backtest, optimization or validation first, in short
 * imperatives.
 */
export default {
  rerunBacktest: '先重新回測',
  rerunOptimization: '先重新最佳化',
  rerunWalkForward: '先重新驗證',
}
