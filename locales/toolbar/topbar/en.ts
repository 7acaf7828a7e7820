/**
 * Holds the English texts of the chart toolbar: instrument, strategy and indicator controls. Under
 * `strategyItems`, a key ending in `Desc` explains the entry of the same name, and `{name}` is the
 * slot for the instrument.
 */
export default {
  aria: 'Chart toolbar',
  chooseInstrument: 'Choose instrument',
  instrumentAria: '{name}, change instrument',
  switchInstrument: 'Change instrument',
  trainingBlocksMultiChart: 'Training uses a single chart. End it to split the view.',
  strategyLabel: 'Strategy',
  strategyTooltip: 'Scripts and backtests',
  openStrategy: 'Strategy menu',
  strategyMenu: 'Strategy',
  indicatorPanel: 'Indicators',
  indicatorTooltip: 'Add or remove indicators',
  strategyItems: {
    backtest: 'Script studio',
    backtestDesc: 'Write a script, run it and read its backtest',
    downloadKb: 'Pine function reference',
    downloadKbDesc: 'Download every function the engine supports',
  },
}
