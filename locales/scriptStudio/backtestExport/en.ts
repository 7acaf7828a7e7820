export default {
  kbDownloaded: 'Function reference downloaded',
  kbDownloadFailed: 'The function reference could not be downloaded. Please try again.',
}
