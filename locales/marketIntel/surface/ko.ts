/**
 * Korean money flow wording; the day count follows a middle dot.
 */
export default {
  loginToView: '로그인하면 볼 수 있습니다',
  mainTrendByDay: '주력 순유입 · {count}일',
  totalDaysAmount: '합계 {amount}',
  noMoneyFlow: '자금 흐름 기록이 없습니다',
  latestOrderStructure: '주문 규모별',
  recentFlowDays: '최근 {days}일',
}
