/**
 * English holdings text; a separate summary without {day} avoids an empty date.
 */
export default {
  summary: 'Holdings: {n}, last recorded {day}',
  summaryNoDay: 'Holdings in the ledger: {n}',
  record: 'Record holdings',
  dragHint: "A screenshot of your broker's list can be dropped there.",
  withWatch: 'With the watchlist',
}
