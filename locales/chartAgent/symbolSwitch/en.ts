/**
 * English texts for switching a chart to a proposed instrument and back. An unconfirmed switch is
 * worded apart from a failed one, since the chart may have changed already. Undo leaves a chart
 * alone once it shows another instrument, and storageUnavailable means the change could not be
 * noted down, so none was made.
 */
export default {
  aria: 'Switch the instrument',
  proposal: '{name} ({symbol})',
  onChart: 'chart {number}',
  undo: 'Show the former instrument again',
  actionIncomplete: 'This instrument cannot be opened from here. Ask again.',
  unconfirmedCheck: 'It is not clear whether the instrument was opened. Check that first.',
  unconfirmed: 'It is not clear whether the instrument was opened',
  chartChanged: 'The chart has changed since. Open the instrument yourself or ask again.',
  undoChartChanged: 'The chart shows another instrument by now, so it was left as it is',
  undoUnresolved: 'The former instrument could not be found',
  undoFailed: 'The former instrument could not be shown again',
  notApplied: 'There is nothing to undo',
  nothingToSave: 'There is nothing to finish',
  stopped: 'Stopped before the chart was changed',
  storageUnavailable:
    'The chart was left as it is, because this browser could not note the change down. Free some storage and try again.',
}
