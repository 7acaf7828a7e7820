export default {
  kbDownloaded: '函式知識庫已下載',
  kbDownloadFailed: '函式知識庫下載失敗，請重試。',
}
