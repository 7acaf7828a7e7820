/**
 * Japanese preset labels; the intraday preset is shown as short term, 短期.
 */
export default {
  presetIntradayLabel: '短期',
  presetLongLabel: '長期',
}
