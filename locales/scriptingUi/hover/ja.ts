/**
 * Japanese Markdown pieces for parameter help; the divider's :-- marks left-align the columns.
 */
export default {
  paramTableHeader: '| 引数 | 型 | デフォルト | 説明 |',
  paramTableDivider: '|:--|:--|:--|:--|',
  returns: '戻り値：{returns}',
  paramType: '型：{type}',
  paramDefault: 'デフォルト：{default}',
}
