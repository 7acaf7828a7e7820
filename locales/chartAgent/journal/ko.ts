/**
 * Korean messages for the outcome of an Agent action. expired asks for a new question, whereas
 * chartChanged also offers going back to the original chart, so each keeps its own text.
 */
export default {
  actionIncomplete: '이 답변의 작업을 실행할 수 없습니다. 다시 질문하세요.',
  unconfirmed: '이 작업의 결과를 확인할 수 없습니다',
  needsConfirmation: '이 작업은 확인이 필요합니다',
  stopped: '작업을 중지했습니다. 변경된 내용은 없습니다',
  storageUnavailable:
    '브라우저에 기록을 남길 수 없어 아무것도 변경하지 않았습니다. 저장 공간을 확보한 뒤 다시 시도하세요.',
  notApplied: '되돌릴 내용이 없습니다',
  nothingToSave: '마무리할 내용이 없습니다',
  accountChanged: '계정이 바뀌어 작업을 종료했습니다',
  unreadable: '이 기기에 있는 작업 기록을 읽을 수 없습니다',
  settledElsewhere: '다른 기기에서 이미 처리한 작업입니다',
  expired: '확인 시간이 지났습니다. 다시 질문하세요.',
  chartChanged: '차트가 바뀌었습니다. 원래 차트로 돌아가거나 다시 질문하세요.',
  failed: '작업을 실행하지 못했습니다',
}
