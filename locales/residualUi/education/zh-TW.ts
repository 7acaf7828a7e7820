/**
 * Traditional Chinese Sharpe hint; the threshold is strict, so exactly 1 falls outside it.
 */
export default {
  sharpeHint: '夏普比率 > 1 較優；A 級策略表現最佳',
}
