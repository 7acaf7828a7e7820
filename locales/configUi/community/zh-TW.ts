/**
 * Words two community failures in Traditional Chinese: loading scripts and changing a favorite.
 */
export default {
  loadFailed: '社群腳本載入失敗',
  favoriteFailed: '收藏狀態未能變更',
}
