export default {
  loginToView: 'Sign in to see this',
  mainTrendByDay: 'Main net flow, {days} days',
  totalDaysAmount: 'Total {amount}',
  noMoneyFlow: 'No money flow on record',
  latestOrderStructure: 'By order size',
  recentFlowDays: 'Last {days} days',
}
