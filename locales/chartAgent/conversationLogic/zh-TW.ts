export default {
  newTitle: '新對話',
  conversationGone: '這個對話已不存在',
  conversationUnreadable: 'Agent 無法開啟這個對話',
  conversationLoadFailed: '對話載入失敗',
  pointerNotSaved: '對話已開啟，但重新整理後需要再次尋找',
}
