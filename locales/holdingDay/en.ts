/**
 * English ledger note that names a broker screenshot and its `{day}`.
 */
export default {
  ledgerNote: 'Broker screenshot · {day}',
}
