/**
 * Gives short Simplified Chinese divergence tags, one character for top or bottom.
 */
export default {
  triple: '三重',
  hidden: '隐藏',
  forming: '·形成中',
  subTop: '顶',
  subBottom: '底',
}
