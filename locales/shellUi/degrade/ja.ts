/**
 * Japanese accessible name for the list of affected items, phrased as a noun.
 */
export default {
  itemsAria: '影響のある項目',
}
