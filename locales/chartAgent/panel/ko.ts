/**
 * Korean panel texts for recovering a late answer; recoveryStopTitle tells the member that the
 * question returns to the input field.
 */
export default {
  recoveryView: '답변 확인',
  recoveryStop: '기다리지 않기',
  recoveryStopTitle: '질문이 입력란으로 돌아갑니다.',
  dismiss: '닫기',
  back: '뒤로',
  recovery: {
    polling: '답변을 찾는 중…',
    timed_out: '아직 답변이 오지 않았습니다.',
    gone: '서버에 이 질문이 없습니다.',
    failed: '이 질문에 답변하지 못했습니다.',
    unconfirmed: '이 질문에 답변했는지 확인할 수 없습니다.',
  },
}
