/**
 * Korean canvas card text; shorter forms cover a run without block progress or a failure without a
 * headline.
 */
export default {
  never: '아직 실행하지 않음',
  when: '{day} 종가 · {time}',
  day: '{day} 종가',
  running: '실행 중 · 블록 {n}/{total}',
  runningPlain: '실행 중',
  progress: '진행 보기',
  failed: '실행 실패',
  failedWith: '실행 실패 · {headline}',
  edit: '캔버스 편집',
  remove: '캔버스 삭제',
  removeRunning: '실행 중입니다. 끝난 뒤 삭제하세요',
}
