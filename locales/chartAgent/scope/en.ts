/**
 * English reasons why a range cannot be selected: the interval or the instrument.
 */
export default {
  selectionInterval:
    'Range selection is not available on this interval; switch to an interval this instrument supports.',
  selectionMarket: 'Range selection is not available for this instrument yet; ask your question directly.',
}
