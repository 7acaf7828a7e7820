export default {
  loadTemplateDirtyMessage: '載入其他腳本會取代編輯器中的內容，你的修改會遺失。',
  load: '載入腳本',
  importDirtyMessage: '匯入檔案會取代編輯器中的內容，你的修改會遺失。',
  import: '匯入',
  newDirtyMessage: '新增腳本會清空編輯器，你的修改會遺失。',
  new: '新增腳本',
  newBlankLog: '已新增空白腳本',
  customSuffix: '（自訂）',
  enterScriptName: '請輸入腳本名稱',
  exportSuccess: '腳本已匯出',
  importInvalidFormat: '這不是匯出的腳本檔案。純程式碼請直接貼到編輯器。',
}
