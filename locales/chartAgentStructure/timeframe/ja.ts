/**
 * Japanese timeframe heading, using the charting term 時間足 rather than a loanword.
 */
export default {
  title: '時間足',
}
