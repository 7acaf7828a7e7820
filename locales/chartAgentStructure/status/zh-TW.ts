/**
 * Traditional Chinese status words; bars are called K 棒 here, not K 线.
 */
export default {
  limited: 'K 棒較少',
  unread: '未讀取',
}
