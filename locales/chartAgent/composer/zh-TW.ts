/**
 * Traditional Chinese texts for the question input and bar selection; `stop` ends an answer,
 * `cancelSelect` ends a selection.
 */
export default {
  unavailable: '無法連線至 Agent',
  notOpen: 'Agent 暫不接受提問',
  connecting: '正在連線至 Agent…',
  reviewContext: '提問後圖表可能已變更。重新提問前請先確認。',
  selecting: '拖曳選擇要提問的 K 棒',
  question: '問題',
  placeholder: '詢問這張圖表',
  selectBars: '選擇 K 線',
  cancelSelect: '取消選擇',
  clearBars: '不附帶這些 K 線',
  send: '傳送',
  stop: '停止回答',
}
