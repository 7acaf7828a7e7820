/**
 * Builds Simplified Chinese copy titles and notes naming the built-in template.
 */
export default {
  forkCopy: '{title}（副本）',
  forkFromBuiltin: '基于内置模板「{title}」',
}
