export default {
  title: '관찰 종목',
  count: '관찰 {count}종목',
  more: '{count}종목 더',
  viewOnChart: '{name} 차트에서 보기',
  goConverge: '관찰 종목으로',
  removeShort: '제거',
  removeAll: '모두 제거',
  removeAllTitle: '관찰 종목 {count}개를 모두 제거할까요?',
  removeAllMessage: '이 복기의 관찰 목록과 매매 계획에서 빠집니다.',
}
