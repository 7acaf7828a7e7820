/**
 * Korean sync states; failure means done on this device but not synced.
 */
export default {
  syncing: '결과를 동기화하는 중입니다',
  failed: '이 기기에서는 완료되었습니다. 아직 동기화하지 못했습니다.',
  recovery: '이 작업이 중단되었습니다. 결과를 확인하세요.',
}
