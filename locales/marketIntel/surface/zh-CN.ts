/**
 * Simplified Chinese money flow wording; the heading takes {count}, recentFlowDays takes {days}.
 */
export default {
  loginToView: '登录后查看',
  mainTrendByDay: '主力净流入 · {count} 日',
  totalDaysAmount: '合计 {amount}',
  noMoneyFlow: '暂无资金流数据',
  latestOrderStructure: '按单笔大小',
  recentFlowDays: '近 {days} 日',
}
