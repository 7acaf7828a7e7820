/**
 * Japanese labels for capital and position records; carriedFromYesterday speaks of the previous
 * review, not of yesterday.
 */
export default {
  initialCapital: '初期資金',
  carriedFromYesterday: '前回の振り返りの監視',
  capitalIncrease: '入金',
  capitalDecrease: '出金',
  snapshotScreenshot: '証券会社の画面 · {date}',
  snapshotManual: '手入力 · {date}',
  manualOpening: '手入力の新規建て',
  actionColumn: '操作',
  latestSuffix: ' · 最新',
}
