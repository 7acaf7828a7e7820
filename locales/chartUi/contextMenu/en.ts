export default {
  label: 'Chart menu',
  copy: 'Copy',
  paste: 'Paste drawing',
  order: 'Order',
  bringToFront: 'Bring to front',
  sendToBack: 'Send to back',
  resetView: 'Reset view',
  panelSettings: 'Settings',
  removePanel: 'Remove pane',
}
