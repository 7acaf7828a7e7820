export default {
  running: '執行中…',
  errorCount: '{count} 個錯誤',
  ready: '就緒',
  cursorPos: '第 {line} 行，第 {col} 欄',
}
