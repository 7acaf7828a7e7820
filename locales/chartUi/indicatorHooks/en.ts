/**
 * English messages for drawing bars, loading earlier ones and applying drawing sets; not-ready,
 * none-available and failed stay distinct because the user's next step differs.
 */
export default {
  renderFailed: 'The bars could not be drawn',
  historyLoadError: 'Earlier bars could not be loaded. Scroll back to try again.',
  historyLoadFailed: 'Failed to load earlier bars',
  historyIncomplete: 'Earlier bars are not ready yet. Try again later.',
  historyNoPage: 'No earlier bars are available right now',
  historyNoCursor: 'No further bars were found',
  replaceDrawingSet: 'Replace drawings',
  appendDrawingSet: 'Add drawing set',
}
