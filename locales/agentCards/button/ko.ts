/**
 * Korean button labels for the agent's cards; `collapse` is simply "fold".
 */
export default {
  details: '자세히',
  collapse: '접기',
  more: '더 보기',
  cancel: '취소',
  undo: '실행 취소',
  cleanUp: '정리',
  resume: '확인',
  discard: '버리기',
  sendAgain: '다시 보내기',
}
