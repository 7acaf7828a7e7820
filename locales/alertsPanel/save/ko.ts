/**
 * Korean save states; `retry` reads as waiting to sync, not as failure.
 */
export default {
  syncing: '저장 중…',
  retry: '동기화 대기',
  rejected: '저장 안 됨',
}
