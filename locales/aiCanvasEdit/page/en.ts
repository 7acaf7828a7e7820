export default {
  name: 'Canvas name',
  params: 'Settings of the block',
  undo: 'Undo',
  saved: 'Saved',
  dirty: 'Not saved yet',
  saving: 'Saving…',
  saveFailed: 'Not saved',
  result: 'See the result',
  blockRemoved: 'Removed {name}',
}
