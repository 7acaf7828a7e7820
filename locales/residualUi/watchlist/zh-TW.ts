/**
 * Traditional Chinese watchlist texts; {message} follows a full-width colon without a space.
 */
export default {
  batchImportFailed: '批次匯入失敗：{message}',
  defaultGroup: '不分組',
}
