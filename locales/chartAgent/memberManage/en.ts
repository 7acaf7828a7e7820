export default {
  undoUnavailable: 'This change cannot be undone from here',
}
