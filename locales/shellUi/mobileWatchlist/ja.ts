/**
 * Japanese watchlist row actions; pinning is spelled out as fixing to the top.
 */
export default {
  actionGroup: 'グループ',
  actionDelete: '削除',
  actionPin: '上に固定',
  actionUnpin: '固定を解除',
}
