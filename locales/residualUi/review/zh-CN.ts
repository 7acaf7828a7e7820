/**
 * Simplified Chinese labels for capital and position records; latestSuffix brings its own leading
 * space and dot.
 */
export default {
  initialCapital: '初始资金',
  carriedFromYesterday: '昨日观察',
  capitalIncrease: '增加资金',
  capitalDecrease: '减少资金',
  snapshotScreenshot: '券商截图 · {date}',
  snapshotManual: '手动记持仓 · {date}',
  manualOpening: '手动录入建仓',
  actionColumn: '操作',
  latestSuffix: ' · 最新',
}
