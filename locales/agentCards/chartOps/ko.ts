/**
 * Korean texts for applying chart changes and for undoing them.
 */
export default {
  apply: '적용',
  undoTitle: '이 차트 변경 취소',
}
