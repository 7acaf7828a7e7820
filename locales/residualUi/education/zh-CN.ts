/**
 * Simplified Chinese Sharpe hint; the threshold is strict, so exactly 1 falls outside it.
 */
export default {
  sharpeHint: '夏普比率 > 1 较优；A 级策略表现最佳',
}
