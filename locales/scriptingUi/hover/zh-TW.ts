/**
 * Traditional Chinese parameter help; header and divider rows must match for the table to render.
 */
export default {
  paramTableHeader: '| 參數 | 型別 | 預設值 | 說明 |',
  paramTableDivider: '|:--|:--|:--|:--|',
  returns: '傳回：{returns}',
  paramType: '型別：{type}',
  paramDefault: '預設：{default}',
}
