export default {
  summary: {
    marketValue: '市值',
  },
  action: {
    restore: '恢复',
  },
  delete: {
    title: '删除持仓',
  },
  sync: {
    synced: '已同步',
    localOnly: '仅保存在本机',
    localPending: '已保存在本机，尚未同步',
  },
  cloudError: {
    pending: '已保存在本机，尚未同步。{error}',
    unavailable: '最新账本加载失败。{error}',
  },
  row: {
    hide: '隐藏',
    unhide: '取消隐藏',
    defaultAccount: '默认账户',
  },
  decisionLabel: '决定',
  holdingNote: {
    aria: '持有理由',
  },
  dailyNote: {
    label: '当日笔记',
    placeholder: '今天的持仓说明了什么？',
  },
  ledgerConflict: '卖出多于持有的持仓：{count} 只',
  checkTrades: '检查交易',
}
