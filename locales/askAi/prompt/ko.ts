/**
 * Korean requests to rerun a backtest, optimization or validation before going on.
 */
export default {
  rerunBacktest: '먼저 백테스트를 다시 실행하세요',
  rerunOptimization: '먼저 최적화를 다시 실행하세요',
  rerunWalkForward: '먼저 검증을 다시 실행하세요',
}
