export default {
  busyWork: 'A script is running',
  started: 'Running "{title}" on {symbol} · {timeframe}',
  blank: 'The script is empty',
  hasErrors: 'The script has errors and was not run',
  noBars: 'The chart has no bars to run the script on',
  stopped: 'The run was stopped',
  stale: 'The run was dropped, because the script, the chart or the settings changed',
  indicatorDone: 'Finished on {count} bars in {ms} ms',
  indicatorDone_one: 'Finished on {count} bar in {ms} ms',
  backtestDone: 'Backtest finished · Trades: {count} · Return: {returnPct}',
  notDrawn: 'The result could not be drawn on the chart',
  needsCandles: 'A script needs candles. Choose a timeframe such as 5 min or Daily.',
}
