/**
 * Gives English readers a threshold: a Sharpe ratio above 1 is good.
 */
export default {
  sharpeHint: 'Sharpe above 1 is good; grade A does best',
}
