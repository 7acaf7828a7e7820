/**
 * Traditional Chinese accessible name for the same list of affected items.
 */
export default {
  itemsAria: '受影響的項目',
}
