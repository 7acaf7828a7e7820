export default {
  summary: {
    marketValue: '市值',
  },
  action: {
    restore: '還原',
  },
  delete: {
    title: '刪除持股',
  },
  cloudError: {
    pending: '已儲存在本機，尚未同步。{error}',
    unavailable: '最新帳本載入失敗。{error}',
  },
  row: {
    hide: '隱藏',
    unhide: '取消隱藏',
  },
  decisionLabel: '決定',
  holdingNote: {
    aria: '持有理由',
  },
}
