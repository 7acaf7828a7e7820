/**
 * Korean texts for a plan of several steps. Canceling keeps the earlier steps, failure takes them
 * back; {reason} comes last, after a space.
 */
export default {
  aria: '{count}단계 계획',
  summary: '{count}단계',
  runAll: '{count}개 모두 실행',
  undoAllTitle: '마지막 단계부터 모두 되돌립니다',
  stepFailed: '실패',
  stepAborted: '실행 안 함',
  stepUnsupported: '이 페이지에서는 이 단계를 실행할 수 없습니다. 새로고침한 뒤 다시 질문하세요.',
  stepIrreversible: '이 변경은 되돌릴 수 없습니다',
  cancelledMidway: '{step}단계가 취소되었습니다. 이전 단계는 완료되었습니다.',
  rolledBack: '{step}단계가 실패하여 이전 단계를 되돌렸습니다. {reason}',
  rollbackIncomplete: '{step}단계가 실패했고 이전 단계를 모두 되돌리지 못했습니다. {reason}',
  failed: '단계를 실행하지 못했습니다',
}
