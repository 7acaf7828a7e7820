/**
 * English source and date lines for CSV, plus reasons an instrument cannot be opened.
 */
export default {
  csv: {
    source: 'Sources: {sources}',
    asOf: 'As of {asOf}',
  },
  instrument: {
    replay: 'Not available during replay',
    noChart: 'No chart is open',
  },
}
