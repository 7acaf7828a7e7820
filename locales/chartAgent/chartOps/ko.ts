/**
 * Korean states of a chart operation; `chartChanged` offers going back or asking again.
 */
export default {
  err: {
    chartChanged: '차트가 바뀌었습니다. 원래 차트로 돌아가거나 다시 질문하세요.',
  },
  opState: {
    pending: '대기',
    applied: '적용됨',
  },
}
