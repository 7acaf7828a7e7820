/**
 * Korean texts for one question and answer; ranges use a spaced tilde.
 */
export default {
  selectionRange: '{from} ~ {to}',
  copyAnswer: '답변 복사',
  copyQuestion: '질문 복사',
  unavailable: '이 답변을 표시할 수 없습니다.',
  selectionRangeDates: '{from} ~ {to}',
  manageAlerts: '시세 알림 보기',
}
