export default {
  realtime: '盤後複盤 · 每天 {time} 更新（{zone}）',
  historical: '資料截至 {date} 23:59:59（{zone}）',
  invalid: '複盤日期無效（{zone}）',
  sourceBlocked: '不顯示即時資料',
  sourceRealtime: '最新資料',
}
