/**
 * Korean preset labels; the intraday preset is shown as short term, 단기.
 */
export default {
  presetIntradayLabel: '단기',
  presetLongLabel: '장기',
}
