export default {
  kbDownloaded: '関数リファレンスをダウンロードしました',
  kbDownloadFailed: '関数リファレンスをダウンロードできませんでした。再試行してください。',
}
