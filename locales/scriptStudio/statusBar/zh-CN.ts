export default {
  running: '运行中…',
  errorCount: '{count} 个错误',
  ready: '就绪',
  cursorPos: '第 {line} 行，第 {col} 列',
}
