export default {
  title: 'この端末の記録',
  count: '{n}',
  note: 'この端末だけにあるラウンドです。新しい{max}件を残します。',
}
