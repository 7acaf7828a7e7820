/**
 * Traditional Chinese texts for applying chart changes and undoing them.
 */
export default {
  apply: '套用',
  undoTitle: '復原這些圖表變更',
}
