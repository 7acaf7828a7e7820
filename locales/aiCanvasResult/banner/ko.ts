/**
 * Korean warning that the canvas was changed after this run.
 */
export default {
  stale: '이 실행 이후 캔버스가 바뀌었습니다',
}
