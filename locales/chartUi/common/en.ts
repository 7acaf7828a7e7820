/**
 * English words for general chart controls, three grades, and a results heading with {name}.
 */
export default {
  gradeHigh: 'High',
  gradeMid: 'Medium',
  gradeLow: 'Low',
  cancel: 'Cancel',
  save: 'Save',
  close: 'Close',
  hide: 'Hide',
  show: 'Show',
  remove: 'Remove',
  settings: 'Settings',
  resultsOf: 'Results for {name}',
}
