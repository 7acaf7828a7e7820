/**
 * Traditional Chinese preset labels, using traders' words for short and long term.
 */
export default {
  presetIntradayLabel: '短線',
  presetLongLabel: '長線',
}
