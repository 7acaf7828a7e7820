/**
 * Simplified Chinese watchlist texts; {message} follows a full-width colon without a space.
 */
export default {
  batchImportFailed: '批量导入失败：{message}',
  defaultGroup: '不分组',
}
