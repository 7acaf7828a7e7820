export default {
  label: 'Script actions',
  edit: 'Edit code',
  library: 'Scripts',
  unsaved: 'Unsaved',
  runStrategy: 'Run backtest',
  runIndicator: 'Run',
  stop: 'Stop',
  close: 'Close the studio',
  addToChart: 'Add to chart',
  addToChartHasErrors: "Fix the script's errors before adding it to the chart",
  addToChartAlready: 'The indicator is already on the chart',
  addToChartFailed: 'The indicator could not be added to the chart',
}
