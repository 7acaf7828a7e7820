/**
 * English unit words; the yuan appears as its currency code, CNY.
 */
export default {
  yuan: 'CNY',
  trades: 'trades',
}
