/**
 * English texts for clearing the ledger. `recordedDays` is worded to fit at `{recorded}`, and its
 * trailing space parts it from the sentence that follows there.
 */
export default {
  open: 'Clear the ledger',
  title: 'Clear the whole ledger?',
  message:
    'Holdings: {holdings}, of them closed: {closed}. Trades: {trades}. Deposits and withdrawals: {capital}. {recorded}They are deleted on all your devices, and cannot be restored.',
  recordedDays: 'Recorded days: {days}. ',
  confirm: 'Clear ledger',
  done: 'The ledger was cleared',
  failed: 'The ledger was not cleared, and nothing was deleted. Try again later.',
}
