/**
 * Traditional Chinese text for the script card's badges, buttons and outcomes. Bars are called K 棒
 * here, where the Simplified text says K 线.
 */
export default {
  kind: {
    strategy: '策略',
    indicator: '指標',
  },
  badge: {
    compiled: '已檢查',
    synthetic: '用模擬 K 棒檢查',
    checkFailed: '有錯誤',
    unvalidated: '未檢查',
  },
  lines: '{count} 行',
  copyCode: '複製程式碼',
  copied: '已複製',
  openEditor: '在工作室中開啟',
  fix: '修復',
  savedLocal: '已儲存到你的腳本',
  keptOriginalSave: '已保留編輯器中的內容，未儲存',
  keptOriginalImport: '已保留編輯器中的內容',
  outcomeTarget: '{symbol}：{status}',
  applied: '已顯示在圖表上',
  notConfirmed: '圖表沒有顯示它',
}
