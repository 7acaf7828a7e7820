/**
 * Simplified Chinese data cutoff lines; a dot sets {zone} apart instead of brackets.
 */
export default {
  realtime: '盘后复盘 · 每天 {time} 更新 · {zone}',
  historical: '{date} 23:59:59 · {zone}',
  invalid: '无效复盘日期 · {zone}',
  sourceBlocked: '不显示实时数据',
  sourceRealtime: '最新数据',
}
