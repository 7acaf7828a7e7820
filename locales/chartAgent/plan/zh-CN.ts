/**
 * Simplified Chinese texts for a plan of several steps. Canceling keeps the earlier steps, while
 * failure takes back some or all of them.
 */
export default {
  aria: '共 {count} 步的计划',
  summary: '{count} 个步骤',
  runAll: '全部执行（{count}）',
  undoAllTitle: '从最后一步开始，撤销所有步骤',
  stepFailed: '失败',
  stepAborted: '未执行',
  stepUnsupported: '此页面无法执行这一步。请刷新后重新提问。',
  stepIrreversible: '这项更改无法撤销',
  cancelledMidway: '第 {step} 步已取消，之前的步骤已完成。',
  rolledBack: '第 {step} 步失败，之前的步骤已撤销。{reason}',
  rollbackIncomplete: '第 {step} 步失败，之前的步骤未能全部撤销。{reason}',
  failed: '这些步骤未能执行',
}
