/**
 * Traditional Chinese data cutoff lines; a dot sets {zone} apart instead of brackets.
 */
export default {
  realtime: '盤後複盤 · 每天 {time} 更新 · {zone}',
  historical: '{date} 23:59:59 · {zone}',
  invalid: '無效複盤日期 · {zone}',
  sourceBlocked: '不顯示即時資料',
  sourceRealtime: '最新資料',
}
