/**
 * Traditional Chinese watchlist row actions, with pin and unpin as a pair of states.
 */
export default {
  actionGroup: '群組',
  actionDelete: '移除',
  actionPin: '置頂',
  actionUnpin: '取消置頂',
}
