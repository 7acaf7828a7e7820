/**
 * Korean watchlist texts; a half-width colon and a space come before {message}.
 */
export default {
  batchImportFailed: '추가된 종목이 없습니다: {message}',
  defaultGroup: '그룹 없음',
}
