/**
 * Japanese texts for applying chart changes and for undoing them.
 */
export default {
  apply: '適用',
  undoTitle: 'これらのチャートの変更を元に戻す',
}
