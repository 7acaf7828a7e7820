/**
 * Traditional Chinese conversation messages; the name limit of 1 to 80 is written into the text.
 */
export default {
  newTitle: '新對話',
  conversationGone: '這個對話已不存在',
  conversationUnreadable: 'Agent 無法開啟這個對話',
  conversationLoadFailed: '對話載入失敗',
  pointerNotSaved: '對話已開啟，但重新整理後需要再次尋找',
  listUnsupported: '這裡無法列出對話',
  projectUnreadable: '這個專案已不存在',
  historyFailed: '對話載入失敗',
  titleInvalid: '名稱需要 1 到 80 個字元',
  updateFailed: '變更未能儲存',
}
