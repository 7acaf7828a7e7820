/**
 * Simplified Chinese preset labels, using traders' words for short and long term.
 */
export default {
  presetIntradayLabel: '短线',
  presetLongLabel: '长线',
}
