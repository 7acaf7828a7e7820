export default {
  kbDownloaded: '関数リファレンスをダウンロードしました',
  kbDownloadFailed: '関数リファレンスをダウンロードできませんでした。再試行してください。',
  runOptions: '実行オプション',
  capitalSettings: 'バックテスト設定',
  openCapitalSettings: 'バックテスト設定を開く',
  outputSubtitle: '実行と保存の記録',
  wfValidate: '検証を開始',
  wfRunning: '検証中… {progress}%',
}
