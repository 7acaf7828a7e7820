/**
 * English title for choosing an instrument, with an article that the chart view's wording omits.
 */
export default {
  sheetTitle: 'Choose an instrument',
}
