/**
 * Traditional Chinese notice of actions awaiting confirmation; one {count} form fits any number.
 */
export default {
  count: '{count} 項操作待你確認',
  view: '查看',
}
