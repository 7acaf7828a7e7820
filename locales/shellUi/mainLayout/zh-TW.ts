/**
 * Traditional Chinese layout texts, pairing a per-pane failure notice with a toolbar name.
 */
export default {
  paneFailed: '此部分未能顯示',
  drawingToolbarAria: '繪圖工具',
}
