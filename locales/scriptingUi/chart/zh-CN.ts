/**
 * Simplified Chinese chart labels and error formats, locating errors by line or by bar.
 */
export default {
  layer: '脚本',
  anchorVwap: '将 VWAP 锚定到此处',
  errorAtLine: '第 {line} 行：{message}',
  errorOnBar: '{message}（第 {bar} 根 K 线）',
  withHint: '{message}。{hint}',
}
