/**
 * English canvas editor text, covering save states and undo; undoFull explains that a removed
 * block cannot return once the canvas is full.
 */
export default {
  unsaved: 'Canvas {name}',
  name: 'Canvas name',
  params: 'Block settings',
  undo: 'Undo',
  undoFull: 'The canvas is full, so "{name}" has no place any more',
  saved: 'Saved',
  dirty: 'Not saved yet',
  saving: 'Saving…',
  saveFailed: 'Save failed',
  result: 'See the result',
  blockRemoved: 'Removed {name}',
}
