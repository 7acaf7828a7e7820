/**
 * Simplified Chinese conversation messages; the two load failures share one wording but keep
 * separate keys.
 */
export default {
  newTitle: '新对话',
  conversationGone: '这个对话已不存在',
  conversationUnreadable: 'Agent 无法打开这个对话',
  conversationLoadFailed: '对话加载失败',
  pointerNotSaved: '对话已打开，但刷新后需要重新查找',
  listUnsupported: '这里无法列出对话',
  projectUnreadable: '这个项目已不存在',
  historyFailed: '对话加载失败',
  titleInvalid: '名称需要 1 到 80 个字符',
  updateFailed: '更改未能保存',
}
