export default {
  kbDownloaded: '函式知識庫已下載',
  kbDownloadFailed: '函式知識庫下載失敗，請重試。',
  runOptions: '執行選項',
  capitalSettings: '回測設定',
  openCapitalSettings: '開啟回測設定',
  outputSubtitle: '執行與儲存記錄',
  wfValidate: '開始驗證',
  wfRunning: '驗證中… {progress}%',
}
