/**
 * Korean notices for script runs; envUnavailable asks for a page reload.
 */
export default {
  envUnavailable: '이 환경에서는 스크립트를 실행할 수 없습니다. 페이지를 새로고침하세요.',
  cancelled: '실행이 취소되었습니다.',
  isolatedFailed: '스크립트를 실행하지 못했습니다: {msg}',
}
