export default {
  unnamed: 'Untitled',
  all: 'All',
  cancel: 'Cancel',
  delete: 'Delete',
  clearLogs: 'Clear log',
  strategy: 'Strategy',
  indicator: 'Indicator',
  unnamedScript: 'Untitled script',
  unsavedScript: 'Unsaved script',
  longOnly: 'Long only',
  shortOnly: 'Short only',
  longShort: 'Long and short',
}
