/**
 * Korean texts for the list of holdings; `value` and `profit` each name two figures in order.
 */
export default {
  empty: '보유 종목이 없습니다',
  emptyHint: '추가하면 매일 손익을 확인할 수 있습니다.',
  signIn: '로그인하면 가격이 표시됩니다. 기록은 이 기기에 저장되어 있습니다.',
  today: '오늘 손익',
  total: '평가 손익',
  quantity: '수량',
  value: '평가액/현재가',
  profit: '오늘/평가',
  sold: '매도 완료',
  deleted: '{name} 종목을 삭제했습니다',
}
