/**
 * Simplified Chinese watchlist row actions; 移除 takes an entry out, while groups use 删除.
 */
export default {
  actionGroup: '分组',
  actionDelete: '移除',
  actionPin: '置顶',
  actionUnpin: '取消置顶',
}
