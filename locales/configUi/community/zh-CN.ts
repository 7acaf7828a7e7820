/**
 * Words two community failures in Simplified Chinese: loading scripts and changing a favorite.
 */
export default {
  loadFailed: '社区脚本加载失败',
  favoriteFailed: '收藏状态未能更改',
}
