/**
 * Gives Korean readers the Sharpe threshold of 1 and names grade A best.
 */
export default {
  sharpeHint: '샤프 지수 1 초과가 양호, A등급이 최고',
}
