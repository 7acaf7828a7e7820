/**
 * Korean refusals; ticketLimit is double-quoted because its text holds single quotes.
 */
export default {
  targetChanged: '답변 이후 대상이 바뀌어 아무것도 변경하지 않았습니다. 다시 질문하세요.',
  alertLimit: '시세 알림이 한도에 도달했습니다. 먼저 하나를 삭제하세요.',
  ticketLimit: "에이전트는 하루에 문의를 10건까지만 보냅니다. '지원'에서 직접 작성하세요.",
}
