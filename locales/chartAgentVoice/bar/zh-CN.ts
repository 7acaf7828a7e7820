/**
 * Simplified Chinese recording bar texts, keeping discard and convert-to-text clearly apart.
 */
export default {
  label: '录音中',
  cancel: '放弃录音',
  finish: '转为文字',
}
