/**
 * Korean messages for an unsettled question; one failure says the input was restored.
 */
export default {
  lockedHere: '이전 질문의 결과가 아직 없습니다. 결과가 확인되면 질문할 수 있습니다.',
  failedOnServer: '답변을 완료하지 못했습니다. 질문을 입력란에 되돌렸습니다.',
  failedOnServerAsk: '답변을 완료하지 못했습니다. 다시 질문하세요.',
}
