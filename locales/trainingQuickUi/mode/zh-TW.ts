/**
 * Labels the quick and planned trade styles in Traditional Chinese.
 */
export default {
  aria: '交易方式',
  quick: '快速',
  plan: '計劃',
  quickHint: '委託以本根 K 棒收盤價成交',
  planHint: '先設進場、停損與停利',
  lockedHint: '交易結束前不能更換',
}
