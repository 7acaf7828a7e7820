export default {
  running: '実行中…',
  errorCount: 'エラー{count}件',
  ready: '準備完了',
  cursorPos: '{line}行、{col}列',
}
