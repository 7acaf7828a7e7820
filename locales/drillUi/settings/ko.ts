/**
 * Korean board settings title and the question before unsaved text is dropped.
 */
export default {
  title: '랭킹 설정',
  bioDiscardTitle: '소개에 쓴 내용을 버릴까요?',
  bioDiscardMessage: '바꾼 소개가 아직 저장되지 않았습니다.',
  bioDiscardConfirm: '버리기',
  bioDiscardCancel: '계속 편집',
}
