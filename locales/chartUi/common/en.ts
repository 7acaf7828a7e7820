export default {
  gradeHigh: 'High',
  gradeMid: 'Medium',
  gradeLow: 'Low',
  cancel: 'Cancel',
  save: 'Save',
  close: 'Close',
}
