/**
 * Traditional Chinese action text for adding an instrument, called 標的 here.
 */
export default {
  add: '新增標的',
}
