/**
 * English text for deleting a canvas and undoing that. The confirmation warns that results go too,
 * a running canvas has to finish first, and one already gone cannot be restored.
 */
export default {
  confirmTitle: 'Delete canvas',
  confirm: 'Delete “{name}”? Its results go too.',
  confirmOk: 'Delete',
  confirmCancel: 'Cancel',
  removed: 'Deleted “{name}”',
  official: 'Official canvases can be restored from the bottom of the canvas page.',
  undo: 'Undo',
  undone: 'Undone',
  alreadyGone: "“{name}” was already deleted and can't be restored",
  failed: 'Could not delete “{name}”',
  running: '"{name}" is running; delete it when it finishes',
}
