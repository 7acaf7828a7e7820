/**
 * Simplified Chinese short label for the action that records holdings.
 */
export default {
  short: '记录持仓',
}
