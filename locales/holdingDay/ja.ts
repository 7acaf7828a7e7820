/**
 * Japanese ledger note that names a broker's screen and its `{day}`.
 */
export default {
  ledgerNote: '証券会社の画面 · {day}',
}
