/**
 * English texts for the outcome of recording a day. The `reason` texts are whole sentences with
 * their own full stop, since `{reason}` ends `notInLedger` without one.
 */
export default {
  line: 'Recorded for {day}: {changes}',
  same: 'nothing has changed',
  partial: 'Not in the ledger yet: {names}',
  notInLedger: 'Not in the ledger: {names}. {reason}',
  reasonIncomplete: 'Quantity or cost is missing.',
  reasonSequence: 'Later trades don’t allow it.',
  reasonDiffers: 'Its recorded trades give another quantity. Add the missing trade, then try again.',
  reasonPending: 'The import was interrupted.',
  retry: 'Try again',
}
