/**
 * Builds Traditional Chinese copy titles and notes naming the built-in template.
 */
export default {
  forkCopy: '{title}（副本）',
  forkFromBuiltin: '以內建範本「{title}」為基礎',
}
