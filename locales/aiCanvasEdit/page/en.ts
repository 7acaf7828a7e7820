export default {
  unsaved: 'Canvas {name}',
  name: 'Canvas name',
  params: 'Block settings',
  undo: 'Undo',
  saved: 'Saved',
  dirty: 'Not saved yet',
  saving: 'Saving…',
  saveFailed: 'Save failed',
  result: 'See the result',
  blockRemoved: 'Removed {name}',
}
