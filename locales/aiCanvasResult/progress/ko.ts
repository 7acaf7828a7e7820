/**
 * Korean run progress, with {done} before {total}, and a slow-loading notice.
 */
export default {
  running: '실행 중 {done}/{total}',
  slow: '데이터를 읽는 데 시간이 걸립니다',
}
