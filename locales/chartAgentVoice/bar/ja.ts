/**
 * Japanese recording bar texts; finish says "make it text", not "stop".
 */
export default {
  label: '録音中',
  cancel: '録音を破棄',
  finish: '文字にする',
}
