/**
 * Japanese board labels under the English keys; `concept` is worded as "theme".
 */
export default {
  delayed: '遅延',
  concept: 'テーマ',
  previous: '前のページ',
  next: '次のページ',
}
