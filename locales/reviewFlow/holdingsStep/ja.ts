export default {
  summary: {
    marketValue: '評価額',
  },
  action: {
    restore: '元に戻す',
  },
  delete: {
    title: '保有銘柄を削除',
  },
  sync: {
    synced: '同期済み',
    localOnly: 'この端末にのみ保存',
    localPending: 'この端末に保存済み、未同期',
  },
  cloudError: {
    pending: 'この端末に保存済みです。まだ同期していません。{error}',
    unavailable: '最新の記録を読み込めませんでした。{error}',
  },
  row: {
    hide: '非表示にする',
    unhide: '再表示する',
    defaultAccount: 'メイン口座',
  },
  decisionLabel: '判断',
  holdingNote: {
    aria: '保有する理由',
  },
  dailyNote: {
    label: 'その日のメモ',
    placeholder: '今日の保有銘柄から何がわかりましたか',
  },
  ledgerConflict: '保有数を超えて売却した銘柄：{count}件',
  checkTrades: '取引を確認',
}
