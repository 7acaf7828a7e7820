export default {
  kbDownloaded: 'Function reference downloaded',
  kbDownloadFailed: 'The function reference could not be downloaded. Please try again.',
  runOptions: 'Run options',
  capitalSettings: 'Backtest settings',
  openCapitalSettings: 'Open backtest settings',
  outputSubtitle: 'Runs and saves',
  wfValidate: 'Validate',
  wfRunning: 'Validating… {progress}%',
}
