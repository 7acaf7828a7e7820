/**
 * Simplified Chinese texts for applying chart changes and undoing them.
 */
export default {
  apply: '应用',
  undoTitle: '撤销这些图表更改',
}
