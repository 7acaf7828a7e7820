/**
 * Japanese data cutoff lines; the end time is fixed text after {date}.
 */
export default {
  realtime: '引け後の振り返り · 毎日{time}に更新（{zone}）',
  historical: '{date} 23:59:59までのデータ（{zone}）',
  invalid: '振り返りの日付が正しくありません（{zone}）',
  sourceBlocked: 'リアルタイムデータは表示しません',
  sourceRealtime: '最新データ',
}
