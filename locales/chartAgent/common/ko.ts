/**
 * Korean texts shared across the `chartAgent` group; `undo` (실행 취소) and `cancel` (취소) must stay
 * distinguishable.
 */
export default {
  beijingTime: '베이징 시간',
  localTime: '현지 시간',
  undo: '실행 취소',
  copied: '복사했습니다',
  copyFailedHint: '복사하지 못했습니다. 텍스트를 선택해 직접 복사하세요.',
  listSeparator: ', ',
  missing: '—',
  notProvided: '제공되지 않음',
  loadingConversations: '대화 불러오는 중…',
  loadMore: '더 보기',
  save: '저장',
  cancel: '취소',
}
