/**
 * Simplified Chinese pointer labels; {name} must survive edits to the sentence.
 */
export default {
  label: '指给我看',
  show: '指出「{name}」的位置',
}
