/**
 * Gives Japanese readers the Sharpe threshold of 1 and names grade A best.
 */
export default {
  sharpeHint: 'シャープレシオは1超が良好、A級が最良',
}
