/**
 * Japanese money flow wording; {amount} goes in as text with its unit.
 */
export default {
  loginToView: 'ログインすると表示されます',
  mainTrendByDay: '大口の純流入 · {count}日',
  totalDaysAmount: '合計 {amount}',
  noMoneyFlow: '資金フローの記録はありません',
  latestOrderStructure: '注文規模別',
  recentFlowDays: '直近{days}日',
}
