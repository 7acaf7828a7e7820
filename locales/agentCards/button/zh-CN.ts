/**
 * Simplified Chinese button labels for the agent's cards; `resume` reads as "check".
 */
export default {
  details: '详情',
  collapse: '收起详情',
  more: '更多',
  cancel: '取消',
  undo: '撤销',
  cleanUp: '清理',
  resume: '核对',
  discard: '丢弃',
  sendAgain: '重新同步',
}
