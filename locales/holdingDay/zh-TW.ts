/**
 * Traditional Chinese ledger note that names a broker screenshot and its `{day}`.
 */
export default {
  ledgerNote: '券商截圖 · {day}',
}
