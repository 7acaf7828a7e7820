/**
 * Japanese layout texts: a notice for one failed part and the toolbar's accessible name.
 */
export default {
  paneFailed: 'この部分を表示できませんでした',
  drawingToolbarAria: '描画ツール',
}
