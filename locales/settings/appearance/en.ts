/**
 * Labels the appearance settings in English and words the choice between conflicting drawings.
 * Each confirmation must name the side that gets overwritten: keeping local replaces the cloud's
 * drawings, using remote replaces the device's. Mixing them up would make users discard the wrong
 * set, and the texts say there is no undo.
 */
export default {
  title: 'Appearance',
  theme: 'Theme',
  zoom: 'Interface zoom',
  zoomDesc: 'Makes text and controls larger or smaller.',
  gpu: 'Hardware acceleration',
  gpuDesc: 'Draws the interface and charts on the graphics card. A change takes effect at the next start.',
  gpuCrashed: 'Switched off after repeated crashes of the graphics driver. A change takes effect at the next start.',
  gpuFailed: 'Failed to save the hardware acceleration setting',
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
