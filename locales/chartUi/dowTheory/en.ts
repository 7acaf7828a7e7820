/**
 * English preset labels; the intraday preset is shown as "Short term".
 */
export default {
  presetIntradayLabel: 'Short term',
  presetLongLabel: 'Long term',
}
