/**
 * Traditional Chinese sync states; an interrupted action asks the user to check its result.
 */
export default {
  syncing: '正在把結果同步給 Agent',
  failed: '已在本機完成，尚未同步給 Agent。',
  recovery: '這個操作被中斷。請核對結果。',
}
