/**
 * English text for adding official canvases back, with success and failure messages.
 */
export default {
  lead: 'Official canvases:',
  add: '+ {name}',
  done: 'Added "{name}"',
  failed: 'Could not add "{name}"',
}
