/**
 * Traditional Chinese texts for clearing the ledger; `recordedDays` opens with "and", so it joins
 * the list at `{recorded}`.
 */
export default {
  open: '清空帳本',
  title: '清空整個帳本？',
  message:
    '將刪除 {holdings} 檔持股（其中 {closed} 檔已出清）、{trades} 筆交易、{capital} 筆資金紀錄{recorded}。所有裝置都會刪除，且無法復原。',
  recordedDays: '和 {days} 天的持股紀錄',
  confirm: '清空帳本',
  done: '帳本已清空',
  failed: '帳本未能清空，資料沒有變動。請稍後重試。',
}
