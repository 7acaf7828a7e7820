export default {
  label: '腳本操作',
  edit: '編輯程式碼',
  library: '腳本庫',
  unsaved: '未儲存',
  runStrategy: '執行回測',
  runIndicator: '執行',
  stop: '停止',
  close: '關閉工作室',
  addToChart: '加入圖表',
  addToChartHasErrors: '請先修正腳本錯誤，再加入圖表',
  addToChartAlready: '此指標已在圖表上',
  addToChartFailed: '指標未能加入圖表',
}
