/**
 * Traditional Chinese money flow wording; renaming {days} or {count} would break substitution.
 */
export default {
  loginToView: '登入後查看',
  mainTrendByDay: '主力淨流入 · {count} 日',
  totalDaysAmount: '合計 {amount}',
  noMoneyFlow: '暫無資金流資料',
  latestOrderStructure: '按單筆大小',
  recentFlowDays: '近 {days} 日',
}
