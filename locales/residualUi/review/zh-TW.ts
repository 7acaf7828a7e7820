/**
 * Traditional Chinese labels for capital and position records; latestSuffix brings its own leading
 * space and dot.
 */
export default {
  initialCapital: '初始資金',
  carriedFromYesterday: '昨日觀察',
  capitalIncrease: '增加資金',
  capitalDecrease: '減少資金',
  snapshotScreenshot: '券商截圖 · {date}',
  snapshotManual: '手動記持股 · {date}',
  manualOpening: '手動輸入建倉',
  actionColumn: '操作',
  latestSuffix: ' · 最新',
}
