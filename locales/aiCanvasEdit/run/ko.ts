/**
 * Korean run states per block; one count form suffices, and a filtering question is shown as
 * judging, not writing.
 */
export default {
  pending: '대기 중',
  running: {
    scope: '종목을 읽는 중…',
    filter: '필터링 중…',
    sort: '정렬 중…',
    prompt: '작성 중…',
    promptFilter: '종목을 판단하는 중…',
  },
  count: '{count}종목',
  funnel: '{a} → {b}',
  picked: '{n}종목 남김',
  written: '작성 완료',
  done: '완료',
  skipped: '건너뜀',
  failed: '실패',
}
