export default {
  trainingPaused: '訓練進行中，Agent 已暫停。',
  oneClickUnavailable: '回放期間不能一鍵分析。',
}
