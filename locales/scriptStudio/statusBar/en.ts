export default {
  running: 'Running…',
  errorCount: '{count} errors',
  errorCount_one: '{count} error',
  ready: 'Ready',
  cursorPos: 'Ln {line}, Col {col}',
}
