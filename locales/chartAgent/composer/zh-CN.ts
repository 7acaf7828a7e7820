export default {
  unavailable: '无法连接 Agent',
  notOpen: 'Agent 暂不接受提问',
  connecting: '正在连接 Agent…',
  reviewContext: '提问后图表可能已变化。重新提问前请先确认。',
  selecting: '拖动选择要提问的 K 线',
}
