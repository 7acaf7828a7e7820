/**
 * English chart history labels and the pin limit; {name} and {limit} must survive edits unchanged.
 */
export default {
  historyAddIndicator: 'Add {name}',
  historyAdjustIndicator: 'Change {name}',
  historyRemoveIndicator: 'Remove {name}',
  historyHideAllIndicators: 'Hide all indicators',
  historyShowAllIndicators: 'Show all indicators',
  pinLimit: 'You can pin up to {limit} timeframes. Unpin one first.',
}
