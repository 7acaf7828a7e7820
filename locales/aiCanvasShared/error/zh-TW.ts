/**
 * Traditional Chinese messages for failed canvas actions; `conflict` asks for a reload before
 * trying again.
 */
export default {
  disabled: 'AI 畫布目前無法使用',
  notFound: '這個畫布已被刪除',
  conflict: '另一台裝置修改了這個畫布。請載入最新版本後重試。',
  rateLimited: '請求過於頻繁。請稍後重試。',
  inProgress: '上一次執行尚未結束',
  unavailable: '服務暫時無法使用。請稍後重試。',
  closing: '帳號正在註銷，畫布無法再執行',
  canvasLimit: '畫布數量已達上限。請先刪除不需要的畫布。',
  generic: '操作未完成。請稍後重試。',
}
