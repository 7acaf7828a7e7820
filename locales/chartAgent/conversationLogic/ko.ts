export default {
  newTitle: '새 대화',
  conversationGone: '이 대화는 더 이상 없습니다',
  conversationUnreadable: '에이전트가 이 대화를 열 수 없습니다',
  conversationLoadFailed: '대화를 불러오지 못했습니다',
  pointerNotSaved: '대화가 열려 있지만 새로고침 후에는 다시 찾아야 합니다',
}
