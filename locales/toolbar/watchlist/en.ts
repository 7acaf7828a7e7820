/**
 * Says in English that a watchlist import had nothing to add.
 */
export default {
  nothingToImport: 'There was nothing to import',
}
