/**
 * Traditional Chinese picker title, matching the chart view's wording for the same choice.
 */
export default {
  sheetTitle: '選擇標的',
}
