/**
 * Simplified Chinese action text for adding an instrument, called 标的 here.
 */
export default {
  add: '添加标的',
}
