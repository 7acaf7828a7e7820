/**
 * Korean texts for stopping an answer; after admissionUnknown or cancelFailed it may still arrive.
 */
export default {
  admissionUnknown: '답변이 중지되었는지 확인할 수 없습니다. 이후에 도착할 수 있습니다.',
  cancelFailed: '답변을 중지하지 못했습니다. 이후에 도착할 수 있습니다.',
  alreadyFinished: '답변이 이미 완료되었습니다',
  beforeStart: '답변이 시작되기 전에 중지했습니다. 질문을 입력란에 되돌렸습니다.',
  partialNote: '완료 전에 중지되었습니다',
  marker: '중지되었습니다',
  settling: '중지하는 중…',
  confirming: '서버의 중지 확인을 기다리는 중입니다.',
}
