export default {
  running: '실행 중…',
  errorCount: '오류 {count}개',
  ready: '준비됨',
  cursorPos: '{line}행, {col}열',
}
