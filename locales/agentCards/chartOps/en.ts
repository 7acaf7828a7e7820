/**
 * English texts for applying chart changes and for undoing them.
 */
export default {
  apply: 'Apply',
  undoTitle: 'Undo these changes of the charts',
}
