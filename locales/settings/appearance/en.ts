export default {
  title: 'Appearance',
  theme: 'Theme',
  zoom: 'Interface zoom',
  zoomDesc: 'Makes text and controls larger or smaller.',
  syncConflictTitle: 'Drawing conflicts',
  syncConflictDescription: 'These drawings were changed both here and on another device. Choose which version to keep.',
  syncConflictDrawing: 'Drawings',
  syncConflictKeepLocal: "Keep this device's",
  syncConflictUseRemote: "Use the cloud's",
  syncConflictKeepLocalConfirm:
    "This device's drawings replace those in the cloud for this instrument. This cannot be undone.",
  syncConflictUseRemoteConfirm:
    "The cloud's drawings replace those on this device for this instrument. This cannot be undone.",
}
