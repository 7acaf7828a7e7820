/**
 * Japanese watchlist texts; the full-width colon before {message} needs no space after it.
 */
export default {
  batchImportFailed: '追加できませんでした：{message}',
  defaultGroup: 'グループなし',
}
