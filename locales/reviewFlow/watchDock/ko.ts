export default {
  title: '관찰 종목',
  count: '관찰 {count}종목',
  more: '{count}종목 더',
  viewOnChart: '{name} 차트에서 보기',
  goConverge: '관찰 종목으로',
  removeShort: '제거',
}
