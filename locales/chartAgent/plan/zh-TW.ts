/**
 * Traditional Chinese texts for a plan of several steps. Canceling keeps the earlier steps, while
 * failure takes back some or all of them.
 */
export default {
  aria: '共 {count} 步的計畫',
  summary: '{count} 個步驟',
  runAll: '全部執行（{count}）',
  undoAllTitle: '從最後一步開始，復原所有步驟',
  stepFailed: '失敗',
  stepAborted: '未執行',
  stepUnsupported: '此頁面無法執行這一步。請重新整理後再提問。',
  stepIrreversible: '這項變更無法復原',
  cancelledMidway: '第 {step} 步已取消，之前的步驟已完成。',
  rolledBack: '第 {step} 步失敗，之前的步驟已復原。{reason}',
  rollbackIncomplete: '第 {step} 步失敗，之前的步驟未能全部復原。{reason}',
  failed: '這些步驟未能執行',
}
