/**
 * English chart menu texts, covering drawings and their stacking order, the view, price alerts and
 * panes.
 */
export default {
  label: 'Chart menu',
  copy: 'Copy',
  paste: 'Paste drawing',
  order: 'Order',
  bringToFront: 'Bring to front',
  sendToBack: 'Send to back',
  resetView: 'Reset view',
  alertAtPrice: 'Alert at this price',
  panelSettings: 'Settings',
  removePanel: 'Remove pane',
}
