/**
 * Traditional Chinese compute task errors; a task is 工作, not 任务.
 */
export default {
  unknownTaskType: '未註冊的工作類型：{type}',
  timeout: '工作逾時（{ms}ms）',
  analysisPoolUnavailable: '分析執行緒池無法使用。',
}
