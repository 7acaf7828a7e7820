/**
 * Korean top-level Agent texts; backAdjusted matches the evidence label for hfq.
 */
export default {
  binding: '{symbol} {interval}',
  backAdjusted: '상장 기준 수정',
  title: '에이전트',
  followUpsAria: '이어서 질문',
}
