export default {
  crossData: '其他標的：已載入 {loaded}/{total}{tfHint}。{failed}{truncated}',
  crossDataTfHint: '（{tfHint}）',
  crossDataFailed: '未取得資料：{failed}。',
  crossDataTruncated: '歷史被截斷：{truncated}。',
  crossPrefetchSkipped: '未載入其他標的：{msg}',
}
