/**
 * Simplified Chinese notice of actions awaiting confirmation; one {count} form fits any number.
 */
export default {
  count: '{count} 项操作待你确认',
  view: '查看',
}
