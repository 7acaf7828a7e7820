/**
 * Korean ledger note that names a broker's screen and its `{day}`.
 */
export default {
  ledgerNote: '증권사 화면 · {day}',
}
