/**
 * Simplified Chinese names for holding decisions; unknown reads as still to be judged.
 */
export default {
  hold: '继续持有',
  add: '加仓',
  reduce: '减仓',
  exit: '清仓',
  watch: '观察',
  unknown: '待判断',
}
