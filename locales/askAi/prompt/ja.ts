/**
 * Japanese requests to rerun a backtest, optimization or validation before going on.
 */
export default {
  rerunBacktest: '先にバックテストを再実行してください',
  rerunOptimization: '先に最適化を再実行してください',
  rerunWalkForward: '先に検証を再実行してください',
}
