export default {
  crossData: '其他标的：已加载 {loaded}/{total}{tfHint}。{failed}{truncated}',
  crossDataTfHint: '（{tfHint}）',
  crossDataFailed: '未取得数据：{failed}。',
  crossDataTruncated: '历史被截断：{truncated}。',
  crossPrefetchSkipped: '未加载其他标的：{msg}',
}
