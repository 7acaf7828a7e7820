/**
 * Japanese notice of actions awaiting confirmation; one {count} form serves singular and plural.
 */
export default {
  count: '確認待ちの操作: {count}件',
  view: '表示',
}
