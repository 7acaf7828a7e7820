export default {
  titleAria: 'Script editor',
  tabLogs: 'Log',
  lineCount: '{count} lines',
  lineCount_one: '{count} line',
  save: 'Save',
  format: 'Format',
  export: 'Export',
  divider: 'Width of the editor',
  tabOptimizer: 'Optimizer',
}
