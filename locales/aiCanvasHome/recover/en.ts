export default {
  lead: 'Official canvases:',
  add: '+ {name}',
  done: 'Added "{name}"',
  failed: 'Couldn\'t add "{name}"',
}
