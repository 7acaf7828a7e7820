/**
 * English layout texts; the failure message covers one pane, not the whole screen.
 */
export default {
  paneFailed: 'This part could not be shown',
  drawingToolbarAria: 'Drawing tools',
}
