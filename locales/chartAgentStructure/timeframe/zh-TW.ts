/**
 * Traditional Chinese timeframe heading, worded as "each period" to show several.
 */
export default {
  title: '各週期',
}
