export default {
  layer: '腳本',
  anchorVwap: '將 VWAP 錨定於此',
  errorAtLine: '第 {line} 行：{message}',
  withHint: '{message}。{hint}',
}
