/**
 * Korean texts for opening, listing and renaming conversations. A failed single load and a failed
 * list load share one wording under two keys.
 */
export default {
  newTitle: '새 대화',
  conversationGone: '이 대화는 더 이상 없습니다',
  conversationUnreadable: '에이전트가 이 대화를 열 수 없습니다',
  conversationLoadFailed: '대화를 불러오지 못했습니다',
  pointerNotSaved: '대화가 열려 있지만 새로고침 후에는 다시 찾아야 합니다',
  listUnsupported: '여기서는 대화 목록을 볼 수 없습니다',
  projectUnreadable: '이 프로젝트는 더 이상 없습니다',
  historyFailed: '대화를 불러오지 못했습니다',
  titleInvalid: '이름은 1~80자여야 합니다',
  updateFailed: '변경 사항을 저장하지 못했습니다',
}
