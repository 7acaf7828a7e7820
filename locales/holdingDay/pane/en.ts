/**
 * English texts for the list of holdings. `value` and `profit` each name two figures, parted by a
 * slash in that order.
 */
export default {
  empty: 'No holdings yet',
  emptyHint: 'Add what you hold, and see each day what it earns.',
  signIn: 'Sign in for prices. Your ledger is kept on this device.',
  today: 'Today',
  total: 'Total P&L',
  quantity: 'Quantity',
  value: 'Value / price',
  profit: 'Today / total',
  sold: 'Sold',
  deleted: '{name} was deleted',
}
