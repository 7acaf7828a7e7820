export default {
  single: '1画面',
  canvasSplit: 'チャートのレイアウト',
  canvasSplitCurrent: 'チャートのレイアウト：{label}',
}
