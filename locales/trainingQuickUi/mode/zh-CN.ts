/**
 * Labels the quick and planned trade styles in Simplified Chinese.
 */
export default {
  aria: '交易方式',
  quick: '快速',
  plan: '计划',
  quickHint: '委托以本根 K 线收盘价成交',
  planHint: '先设入场、止损与止盈',
  lockedHint: '交易结束前不能更换',
}
