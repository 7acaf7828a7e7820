/**
 * Korean answer labels; {from} comes before {n} in picksLead, and stocks that could not be judged
 * are still passed on.
 */
export default {
  byPlatform: '공식',
  byMember: '내 프롬프트',
  memberLead: '내 프롬프트로 AI가 작성 · 투자 조언이 아닙니다',
  covers: '답변: {names}',
  coversSep: ', ',
  byFilter: '종목 필터',
  picksLead: '{from}종목 중 {n}종목을 골라 다음 블록에 넘겼습니다:',
  noReason: '판단하지 못해 그대로 넘김',
  unjudged: '판단하지 못한 {n}종목은 그대로 넘겼습니다.',
}
