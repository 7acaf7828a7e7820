/**
 * Builds Japanese copy titles and origin notes; full-width brackets enclose the suffix.
 */
export default {
  forkCopy: '{title}（コピー）',
  forkFromBuiltin: 'テンプレート「{title}」をもとに作成',
}
