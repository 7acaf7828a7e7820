export default {
  summary: '{n} positions, last recorded on {day}',
  summaryNoDay: '{n} positions in the ledger',
  record: 'Record holdings',
  dragHint: "A screenshot of your broker's list can be dropped there.",
  withWatch: 'With the watchlist',
}
