/**
 * Korean loading and notification wording; loadingDots differs from loadingPlain by its ellipsis.
 */
export default {
  loadingPlain: '불러오는 중',
  loadingDots: '불러오는 중…',
  loadFailed: '불러오지 못했습니다',
  retry: '다시 시도',
  or: '또는',
  notify: '알림',
  notifyOverflow: '알림 {count}개 더 있음',
}
