/**
 * Simplified Chinese timeframe heading, worded as "each period" to show several.
 */
export default {
  title: '各周期',
}
