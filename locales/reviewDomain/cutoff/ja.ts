export default {
  realtime: '引け後のレビュー。毎営業日{time}に更新（{zone}）',
  historical: '{date} 23:59:59時点のデータ（{zone}）',
  invalid: 'レビューの日付が正しくありません（{zone}）',
  sourceBlocked: 'リアルタイムデータは表示しません',
  sourceRealtime: '最新データ',
}
