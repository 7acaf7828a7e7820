/**
 * Simplified Chinese picker title, which uses 标的 just as the chart view does.
 */
export default {
  sheetTitle: '选择标的',
}
