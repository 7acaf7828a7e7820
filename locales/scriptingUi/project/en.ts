/**
 * Explains an empty result in English: orders without trades, or no entry signal.
 */
export default {
  noFillDetail: 'The script placed entry orders, but no trade came of them.',
  noEntry: 'The script gave no entry signal in this range.',
}
