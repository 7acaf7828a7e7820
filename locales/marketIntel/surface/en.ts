/**
 * Money flow panel wording; mainTrendByDay has a singular form, whereas recentFlowDays takes
 * {days} and has none.
 */
export default {
  loginToView: 'Sign in to see this',
  mainTrendByDay: 'Main net flow, {count} days',
  mainTrendByDay_one: 'Main net flow, {count} day',
  totalDaysAmount: 'Total {amount}',
  noMoneyFlow: 'No money flow on record',
  latestOrderStructure: 'By order size',
  recentFlowDays: 'Last {days} days',
}
