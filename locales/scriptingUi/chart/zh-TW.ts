/**
 * Traditional Chinese chart labels and error formats; K 棒 is the word used for a bar.
 */
export default {
  layer: '腳本',
  anchorVwap: '將 VWAP 錨定於此',
  errorAtLine: '第 {line} 行：{message}',
  errorOnBar: '{message}（第 {bar} 根 K 棒）',
  withHint: '{message}。{hint}',
}
