/**
 * English texts for a quick look at a finished question. `summary_one` has its 1 written out, so
 * it takes just `{wins}` and `{losses}`.
 */
export default {
  notFound: 'This question no longer exists',
  stillActive: 'End the question first',
  loading: 'Loading the question…',
  loadFailed: 'Failed to load the question',
  summary: '{count} trades, {wins} won, {losses} lost',
  summary_one: '1 trade, {wins} won, {losses} lost',
  openPlay: 'Replay on chart',
  chartAria: "The question's candles with your trades",
  legend: 'B: bought, S: sold. Tinted: a position was open. Zoom with the wheel or two fingers.',
}
