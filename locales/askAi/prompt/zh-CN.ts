/**
 * Simplified Chinese requests to rerun a backtest, optimization or validation first, in short
 * imperatives.
 */
export default {
  rerunBacktest: '先重新回测',
  rerunOptimization: '先重新优化',
  rerunWalkForward: '先重新验证',
}
