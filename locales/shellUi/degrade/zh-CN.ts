/**
 * Simplified Chinese accessible name that tells screen-reader users what the listed items are.
 */
export default {
  itemsAria: '受影响的项目',
}
