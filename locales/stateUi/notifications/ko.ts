/**
 * Korean text for a failed notification load, worded in formal style.
 */
export default {
  loadFailed: '알림을 불러오지 못했습니다',
}
