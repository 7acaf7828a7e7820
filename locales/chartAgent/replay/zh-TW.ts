/**
 * Traditional Chinese texts for the Agent's limits during replay and training. Training pauses it,
 * whereas a replay restricts it to data before {time} and to the replayed chart.
 */
export default {
  trainingPaused: '訓練進行中，Agent 已暫停。訓練結束後恢復。',
  trainingTitle: 'Agent 已暫停',
  trainingBody: '訓練進行中。為避免提前看到後面的 K 棒，Agent 已暫停；訓練結束後恢復。',
  serverUnsupported: '目前伺服器暫不支援在回放中使用 Agent。回放結束後恢復。',
  unsupportedTitle: '回放中無法使用',
  banner: '回放：Agent 只使用 {time} 之前的行情與新聞，不使用回放前的對話。',
  otherChart: '回放進行中。Agent 只回答回放中的圖表；請切換到該圖表或結束回放。',
  oneClickUnavailable: '回放中無法使用一鍵分析。請在回放結束後重試。',
  modeUnavailable: '回放中無法執行腳本與警示。請在回放結束後重試。',
  actionIncompatible: '這個回答晚於目前回放位置，因此回放期間無法套用到圖表。',
  toolUnavailable: '回放中不可用',
  answerHidden: '這個回答涉及後面的行情，回到即時行情後再顯示。',
}
