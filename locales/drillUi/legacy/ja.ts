/**
 * Japanese texts for rounds kept on this device; `count` is a bare number.
 */
export default {
  title: 'この端末の記録',
  running: '進行中の問題',
  count: '{n}',
  note: 'この端末だけにあるラウンドです。新しい{max}件を残します。',
}
