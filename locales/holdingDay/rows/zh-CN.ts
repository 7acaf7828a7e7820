/**
 * Simplified Chinese texts for the rows to be recorded; `conflict` lists differing `{values}`.
 */
export default {
  codeHint: '600519.SH',
  title: '{day} 待记录的持仓',
  unverified: '按相近的名称识别',
  conflict: '多张截图读数不同：{values}',
  quantityOf: '{name}的数量',
  costOf: '{name}的成本',
}
