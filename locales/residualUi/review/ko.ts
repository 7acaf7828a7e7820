/**
 * Korean labels for capital and position records; carriedFromYesterday speaks of the last review,
 * not of yesterday.
 */
export default {
  initialCapital: '초기 자금',
  carriedFromYesterday: '지난 복기의 관찰',
  capitalIncrease: '입금',
  capitalDecrease: '출금',
  snapshotScreenshot: '증권사 화면 · {date}',
  snapshotManual: '직접 입력 · {date}',
  manualOpening: '직접 입력한 진입',
  actionColumn: '작업',
  latestSuffix: ' · 최신',
}
