/**
 * Simplified Chinese status words for a chart with few bars or left unread.
 */
export default {
  limited: 'K 线较少',
  unread: '未读取',
}
