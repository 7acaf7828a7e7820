export default {
  binding: '{symbol} {interval}',
  backAdjusted: '상장 기준 수정',
  title: '에이전트',
}
