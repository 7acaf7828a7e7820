/**
 * Simplified Chinese parameter help; the pipes are Markdown table syntax, not punctuation to
 * translate.
 */
export default {
  paramTableHeader: '| 参数 | 类型 | 默认值 | 说明 |',
  paramTableDivider: '|:--|:--|:--|:--|',
  returns: '返回：{returns}',
  paramType: '类型：{type}',
  paramDefault: '默认：{default}',
}
