/**
 * Simplified Chinese layout texts; 此部分 keeps the failure message to one pane.
 */
export default {
  paneFailed: '此部分未能显示',
  drawingToolbarAria: '绘图工具',
}
