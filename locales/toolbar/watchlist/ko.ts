/**
 * Says in Korean that a watchlist import had nothing to add.
 */
export default {
  nothingToImport: '추가할 종목이 없습니다',
}
