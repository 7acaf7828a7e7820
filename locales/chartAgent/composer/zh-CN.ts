/**
 * Simplified Chinese texts for the question input and bar selection; `clearBars` drops the bars
 * from the question, not the chart.
 */
export default {
  unavailable: '无法连接 Agent',
  notOpen: 'Agent 暂不接受提问',
  connecting: '正在连接 Agent…',
  reviewContext: '提问后图表可能已变化。重新提问前请先确认。',
  selecting: '拖动选择要提问的 K 线',
  question: '问题',
  placeholder: '询问这张图表',
  selectBars: '选择 K 线',
  cancelSelect: '取消选择',
  clearBars: '不附带这些 K 线',
  send: '发送',
  stop: '停止回答',
}
