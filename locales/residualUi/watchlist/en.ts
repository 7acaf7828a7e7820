/**
 * English watchlist texts; {message} follows a colon and gives the reason for the failure.
 */
export default {
  batchImportFailed: 'Nothing was imported: {message}',
  defaultGroup: 'Ungrouped',
}
