/**
 * Traditional Chinese button labels for the agent's cards; `resume` reads as "check".
 */
export default {
  details: '詳情',
  collapse: '收合詳情',
  more: '更多',
  cancel: '取消',
  undo: '復原',
  cleanUp: '清理',
  resume: '核對',
  discard: '捨棄',
  sendAgain: '重新同步',
}
