export default {
  crossData: 'ほかの銘柄：{total}件中{loaded}件を読み込みました{tfHint}。{failed}{truncated}',
  crossDataTfHint: '（{tfHint}）',
  crossDataFailed: '取得できません：{failed}。',
  crossDataTruncated: '履歴が途中までです：{truncated}。',
  crossPrefetchSkipped: 'ほかの銘柄は読み込まれませんでした：{msg}',
}
