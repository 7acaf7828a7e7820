export default {
  layer: '脚本',
  anchorVwap: '将 VWAP 锚定到此处',
  errorAtLine: '第 {line} 行：{message}',
  withHint: '{message}。{hint}',
}
