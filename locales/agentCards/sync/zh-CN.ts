/**
 * Simplified Chinese sync states; an interrupted action asks the user to check its result.
 */
export default {
  syncing: '正在把结果同步给 Agent',
  failed: '已在本机完成，尚未同步给 Agent。',
  recovery: '这个操作被中断。请核对结果。',
}
