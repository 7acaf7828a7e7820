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
  sync: {
    synced: '已同步',
    localOnly: '僅儲存在本機',
    localPending: '已儲存在本機，尚未同步',
  },
  cloudError: {
    pending: '已儲存在本機，尚未同步。{error}',
    unavailable: '最新帳本載入失敗。{error}',
  },
  row: {
    hide: '隱藏',
    unhide: '取消隱藏',
    defaultAccount: '預設帳戶',
  },
  decisionLabel: '決定',
  holdingNote: {
    aria: '持有理由',
  },
  dailyNote: {
    label: '當日筆記',
    placeholder: '今天的持股說明了什麼？',
  },
  ledgerConflict: '賣出多於持有的持股：{count} 檔',
  checkTrades: '檢查交易',
}
