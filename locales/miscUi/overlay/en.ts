/**
 * Default wording for inputs, confirmation dialogs and sheets, including a fallback label.
 */
export default {
  inputClear: 'Clear',
  confirmTitle: 'Are you sure?',
  confirmOk: 'Confirm',
  sheetDone: 'Done',
  sheetFallbackLabel: 'Panel',
}
