/**
 * Explains in English why an instrument shows no market data. Timeframe problems suggest another
 * timeframe, while a covered market with an unknown instrument suggests checking the code.
 */
export default {
  noTimeframeData: 'This instrument has no bars in the timeframe {timeframe}. Choose another one.',
  primaryCovered: 'This market is covered, but no data has arrived for this instrument',
  timeframeUnsupported: 'This timeframe is not offered for this instrument. Choose another one.',
  noData: 'No market data',
  primaryOpened: 'This market is available, but the instrument was not found in it. Check the code.',
  unsupportedLink: 'No data source covers this instrument',
}
