/**
 * English labels for the review's capital and position records. latestSuffix starts with a space
 * and a dot, so it attaches directly to another label.
 */
export default {
  initialCapital: 'Initial capital',
  carriedFromYesterday: 'Watched in the last review',
  capitalIncrease: 'Deposit',
  capitalDecrease: 'Withdrawal',
  snapshotScreenshot: 'Broker screenshot · {date}',
  snapshotManual: 'Entered by hand · {date}',
  manualOpening: 'Position entered by hand',
  actionColumn: 'Actions',
  latestSuffix: ' · latest',
}
