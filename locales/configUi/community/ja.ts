/**
 * Words two community failures in Japanese: loading scripts and changing a favorite.
 */
export default {
  loadFailed: 'コミュニティのスクリプトを読み込めませんでした',
  favoriteFailed: 'お気に入りを変更できませんでした',
}
