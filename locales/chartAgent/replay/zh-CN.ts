/**
 * Simplified Chinese texts for the Agent's limits during replay and training. Training pauses it,
 * whereas a replay restricts it to data before {time} and to the replayed chart.
 */
export default {
  trainingPaused: '训练进行中，Agent 已暂停。训练结束后恢复。',
  trainingTitle: 'Agent 已暂停',
  trainingBody: '训练进行中。为避免提前看到后面的 K 线，Agent 已暂停；训练结束后恢复。',
  serverUnsupported: '当前服务器暂不支持在回放中使用 Agent。回放结束后恢复。',
  unsupportedTitle: '回放中无法使用',
  banner: '回放：Agent 只使用 {time} 之前的行情与资讯，不使用回放前的对话。',
  otherChart: '回放进行中。Agent 只回答回放中的图表；请切换到该图表或结束回放。',
  oneClickUnavailable: '回放中无法使用一键分析。请在回放结束后重试。',
  modeUnavailable: '回放中无法运行脚本和预警。请在回放结束后重试。',
  actionIncompatible: '这个回答晚于当前回放位置，因此回放期间无法应用到图表。',
  toolUnavailable: '回放中不可用',
  answerHidden: '这个回答涉及后面的行情，回到实时行情后再显示。',
}
