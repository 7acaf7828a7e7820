/**
 * Korean labels for the account at one bar; `pending` means awaiting a fill.
 */
export default {
  aria: '이 봉의 계좌',
  position: '포지션',
  pending: '체결 대기',
  flat: '없음',
  avgCost: '평균단가',
  nextOpen: '다음 시가',
  orderAdd: '추가',
  orderReduce: '일부 청산',
  roundPnl: '라운드',
  realized: '실현',
  questionReturn: '문제 전체',
}
