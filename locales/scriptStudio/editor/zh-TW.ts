export default {
  unsavedTitle: '腳本尚未儲存',
  unsavedDefaultMessage: '繼續會遺失你的修改。',
  continue: '繼續',
  continueEditing: '繼續編輯',
  draftReason: '腳本「{title}」',
  title: '腳本工作室',
  loadFailed: '腳本工作室載入失敗',
  resize: '腳本工作室高度',
  saveSettings: '儲存設定',
  importWarning: 'import 只能依名稱找到內建函式庫，以及你儲存或安裝的函式庫。',
  dismiss: '知道了',
}
