export default {
  disabled: 'AI 檢討目前無法使用',
  notFound: '這個檢討流程已不存在',
  conflict: '另一台裝置已修改此流程，請載入最新版本後再試',
  rateLimited: '請求過於頻繁，請稍後再試',
  inProgress: '上一次執行尚未結束',
  unavailable: '服務暫時無法使用，請稍後再試',
  closing: '帳號正在註銷，無法再執行',
  canvasLimit: '檢討流程數量已達上限，請先刪除不需要的',
  generic: '操作未完成，請重試',
}
