/**
 * Traditional Chinese messages for opening and running scripts, including the warning before
 * unsaved text is replaced.
 */
export default {
  loginFirst: '請先登入',
  cancelled: '已停止',
  accountChanged: '帳號已切換',
  editorBusy: '腳本工作台正在執行另一個腳本',
  replaceConfirm: '編輯器中有未儲存的內容，開啟這個腳本會取代它。',
  replaceConfirmButton: '取代',
  keptOriginal: '已保留編輯器中的內容',
  editorChanged: '編輯器中的腳本有未儲存的變更',
  mainChartOnly: '腳本工作台只在主圖上執行',
}
