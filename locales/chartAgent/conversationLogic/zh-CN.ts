export default {
  newTitle: '新对话',
  conversationGone: '这个对话已不存在',
  conversationUnreadable: 'Agent 无法打开这个对话',
  conversationLoadFailed: '对话加载失败',
  pointerNotSaved: '对话已打开，但刷新后需要重新查找',
}
