/**
 * Words two community failures in Korean: loading scripts and changing a favorite.
 */
export default {
  loadFailed: '커뮤니티 스크립트를 불러오지 못했습니다',
  favoriteFailed: '즐겨찾기를 변경하지 못했습니다',
}
